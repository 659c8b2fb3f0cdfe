import { countOf, type StatTab } from '@/common/stat/ranking'
import { api } from '@/lib/api'

const SECTIONS = {
  notice: '通知公告',
  schedule: '行事历',
  check: '常规检查',
  circle: '校园圈',
  safety: '安全管理',
}

export const noticeStat: StatTab = {
  name: '校务平台',
  load: (params) => api.noticeStat(params),
  read(counts: Record<string, unknown>) {
    const dataArr = Object.entries(SECTIONS)
      .map(([key, name]) => ({ key, name, value: countOf(counts[key]) }))
      .filter(({ value }) => value)
    return { dataArr, teachArr: dataArr.map(({ name, value }) => ({ memname: name, total: value })) }
  },
}
