/**
 * Reads, moves and writes times. What is exported here is `$fn.time`. Days, weeks and months are those of the
 * device's own time zone.
 */
export * from './time/calendar'
export * from './time/date'
export * from './time/duration'
export * from './time/message'
export * from './time/moment'
export * from './time/relative'
export * from './time/small'
