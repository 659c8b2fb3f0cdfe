import { later } from '../later'

/** Vant's wheels, loaded on demand, since no screen shows them initially. */
export const vantPicker = later(() => import('./vant-picker'))
