import { later } from '../later'

/** Vant's wheels, which no screen shows at first. */
export const vantPicker = later(() => import('./vant-picker'))
