import { $base } from '@/config/base'
import '@/runtime/double-tap'
import { $uStore } from '@/store'
import { api } from './api'
import * as arr from './arr'
import { cache } from './cache'
import * as file from './file'
import './globals'
import * as html from './html'
import { http } from './http'
import { toMoney } from './money-words'
import * as str from './str'
import * as time from './time'
import * as uniapi from './uniapi'
import {
  check,
  checkForm,
  clone,
  debounce,
  empty,
  emptyEvery,
  emptySome,
  merge,
  parse,
  stringify,
  throttle,
  unit,
} from './utils'
import { utils } from './utils-module'

/** The library that screens use as `this.$fn`. Code in `lib` and `kit` imports the modules directly. */
export const $fn = {
  config: $base,
  utils,
  Utils: utils,
  file,
  time,
  arr,
  // Separate from the others in `str`, since those are loaded with the first screen.
  str: { ...str, toMoney },
  html,
  http,
  uniapi,

  checkForm,
  form: checkForm,
  deepClone: clone,
  clone,
  empty,
  emptySome,
  emptyEvery,
  check,
  stringify,
  parse,
  unit,
  merge,
  throttle,
  debounce,

  toast: uniapi.toast,
  go: uniapi.go,
  login: uniapi.unilogin,
  upload: uniapi.upload,
  download: uniapi.download,
  getSystem: uniapi.getSystem,

  get: http.get,
  post: http.post,
  put: http.put,
  delete: http.delete,

  column: arr.column,
  sort: arr.sort,
  groupBy: arr.groupBy,
  child: arr.child,
  alias: arr.alias,
  includes: arr.includes,
  unique: arr.unique,
  min: arr.min,
  max: arr.max,
  sum: arr.sum,

  trim: str.trim,
  split: str.split,
  replace: str.replaceAll,

  strtotime: time.strtotime,
  date: time.date,

  cache,
  api,
  vuex: $uStore,
}

declare global {
  var $fn: typeof import('.').$fn
}
globalThis.$fn = $fn
