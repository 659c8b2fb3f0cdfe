/** Parses, changes and formats times, available as `$fn.time`. Days, weeks and months are in the device's time zone. */
export * from './time/calendar'
export * from './time/date'
export * from './time/duration'
export * from './time/message'
export * from './time/moment'
export * from './time/relative'
export * from './time/small'
