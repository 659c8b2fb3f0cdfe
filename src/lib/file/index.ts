export * from './convert'
export * from './folders'
export * from './kinds'
export * from './paths'
