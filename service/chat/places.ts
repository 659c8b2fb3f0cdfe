import { refuse, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'

const REGION = { province: '江苏省', city: '南京市', district: '玄武区' }
const PLACES = [
  '学校正门',
  '教学楼',
  '田径场',
  '图书馆',
  '学生食堂',
  '文澜路公交站',
  '青禾湿地公园',
  '社区卫生服务站',
]

function degrees(value: unknown, limit: number): number {
  const number = Number(text(value) || NaN)
  return Math.abs(number) <= limit ? number : refuse('位置不正确')
}

export const placeOperations: Family = {
  // There is no real map, so every position is on the same invented street.
  'GET /Base/getLocation': ({ params, school }) => {
    const sum = degrees(params.latitude, 90) + degrees(params.longitude, 180)
    const street = `文澜路${(Math.round(Math.abs(sum) * 1000) % 200) + 1}号`
    return {
      address: `${REGION.province}${REGION.city}${REGION.district}${street}`,
      formatted_addresses: { standard_address: `${REGION.city}${REGION.district}${street}` },
      address_component: REGION,
      date: school.clock.now(),
      pois: PLACES.map((title) => ({ title })),
    }
  },
}
