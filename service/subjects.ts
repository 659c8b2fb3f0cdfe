// One line a subject, in any order. The exported name is the key of the subject's tables in the `School`.
export { account } from './account/index.ts'
export { chat } from './chat/index.ts'
export { classTools } from './classes/index.ts'
export { clockin } from './clockin/index.ts'
export { evaluation } from './evaluation/index.ts'
export { messageCentre } from './messages/index.ts'
export { news } from './news/index.ts'
export { study } from './study/index.ts'
