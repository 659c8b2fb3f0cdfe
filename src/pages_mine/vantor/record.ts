/** Stores finished tests: a record in the store, and a file with the heart rates in the documents folder. */
import { writeFile2 } from '@/bluetooth/io'
import { isConnected } from '@/common/device-status'
import type { Figure } from '@/kit/figures/figure'
import { uuid } from '@/lib/str'
import { date } from '@/lib/time'
import { parse } from '@/lib/utils'
import { files } from '@/runtime/files'
import { $uStore, state, type BlueDevice, type EvaluateRecord } from '@/store'
import { isPassed, type Samples } from './samples'
import type { Targets } from './targets'

interface FinishedTest {
  samples: Pick<Samples, 'heartRecords' | 'heartData' | 'percent'>
  targets: Targets
  seconds: number
  strap: BlueDevice
  /** Whether the test was finished with the same heart-rate strap. */
  hasStrap: boolean
}

export const RECORD_GONE = '数据已删除,准备返回'

/** The name of the data file. It contains the strap's name, which could be anything, so it is made safe. */
export function dataFileName(strap: BlueDevice, time: number): string {
  const name = isConnected(strap) ? (strap.name ?? '') : ''
  const plain = name.toLowerCase().replace(/[\\/:*?"<>|%#\p{Cc}]/gu, '_')
  return `${date('yymmdd', time)}/${date('yymmdd-hhiiss', time)}(${plain}).h`
}

async function writeSamples({ samples, strap, hasStrap }: FinishedTest, time: number): Promise<string> {
  if (!samples.heartRecords.length) throw hasStrap ? '没有心率原始数据' : '没有数据文件'
  const file = { filename: dataFileName(strap, time), str: samples.heartRecords.join('\n') }
  const written = await writeFile2('documents', [file]).catch(() => Promise.reject('数据写入文件失败'))
  const path = written.map(({ target }) => target.fileName).find((name) => name.endsWith('.h'))
  if (!path) throw '没有合法数据文件'
  return path
}

/** Stores a test. Rejects with the text to show. */
export async function saveTest(test: FinishedTest, time: number): Promise<void> {
  const { samples, targets, seconds, strap, hasStrap } = test
  const { name, uniquecode } = state.vuex_user.userInfo ?? {}
  const { avg = 0, max = 0 } = samples.heartData ?? {}
  const record: EvaluateRecord = {
    heartRatePath: await writeSamples(test, time),
    uuid: uuid(),
    type: 'evaluate',
    ...(hasStrap && { hrname: strap.name }),
    assessTime: date('yy-mm-dd hh:ii:ss', time),
    assessDuration: seconds,
    ...(hasStrap && { assessHrDeviceName: strap.name }),
    heartRateAvg: avg,
    heartRateMax: max,
    arrangeType: 1,
    assessName: `${date('yy年mm月dd日 hh:ii', time)}${name ?? ''}自测评估`,
    realName: name,
    clientUserId: uniquecode,
    qualifiedRate: samples.percent,
    qualifiedFlag: isPassed(samples.percent) ? 1 : 0,
    ...targets,
  }
  $uStore('vuex_evaluatedata', parse([record, ...state.vuex_evaluatedata]))
}

export function findRecord(id: string): EvaluateRecord | undefined {
  return state.vuex_evaluatedata.find((record) => record.uuid === id)
}

/** Deletes a record, but keeps its data file. */
export function deleteRecord(id: string): void {
  $uStore('vuex_evaluatedata', parse(state.vuex_evaluatedata.filter((record) => record.uuid !== id)))
}

/** Deletes all records of a member who has deleted their account, including the data files. */
export function deleteRecordsOf(member: string): void {
  const isOwn = ({ clientUserId }: EvaluateRecord) => clientUserId === member
  const own = state.vuex_evaluatedata.filter(isOwn)
  if (!own.length) return
  $uStore('vuex_evaluatedata', parse(state.vuex_evaluatedata.filter((record) => !isOwn(record))))
  for (const { heartRatePath } of own) if (heartRatePath) files.remove(heartRatePath).catch(() => undefined)
}

/** The records of the signed-in member whose time contains the search text. */
export function ownRecords(search = ''): EvaluateRecord[] {
  const owner = state.vuex_user.userInfo?.uniquecode
  return state.vuex_evaluatedata.filter(
    ({ clientUserId, assessTime }) => owner && clientUserId === owner && assessTime.includes(search.trim()),
  )
}

export function heartFigures({ heartRateAvg, heartRateMax }: EvaluateRecord): Figure[] {
  return [
    { label: '平均心率', value: heartRateAvg, unit: '次/分' },
    { label: '最高心率', value: heartRateMax, unit: '次/分' },
  ]
}
