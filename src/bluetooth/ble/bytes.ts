type Text = string | null | undefined

const RADIXES = [2, 8, 10, 16]

function without(text: string, separator: string): string {
  return separator ? text.replaceAll(separator, '') : text
}

/** Splits a text into pairs of digits. Returns false if it is empty or has an odd number of them. */
function pairs(text: string): string[] | false {
  const digits = text.replace(/^0x/i, '')
  return text !== '' && digits.length % 2 === 0 && (digits.match(/../gs) ?? [])
}

/** Converts hexadecimal text to bytes; empty if it isn't valid. */
export function hex2decArr(hexStr: Text, splitstr = ''): number[] {
  const bytes = pairs(without(hexStr?.trim() ?? '', splitstr)) || []
  return bytes.every((byte) => /^[0-9a-f]{2}$/i.test(byte)) ? bytes.map((byte) => parseInt(byte, 16)) : []
}

export function dec2ab(values: readonly number[] | null | undefined): ArrayBuffer | false {
  return Array.isArray(values) && values.length > 0 && Uint8Array.from(values).buffer
}

export function hex2ab(hexStr: Text, splitstr = ''): ArrayBuffer | false {
  return dec2ab(hex2decArr(hexStr, splitstr))
}

/** Converts bytes to hexadecimal text in lower case, with two digits each. */
export function ab2hex(buffer: ArrayBuffer | null | undefined, splitstr = ''): string {
  if (!buffer) return ''
  return Array.from(new Uint8Array(buffer), (byte) => byte.toString(16).padStart(2, '0')).join(splitstr)
}

export function hex2str(hexStr: Text, splitstr = ''): string {
  return hex2decArr(hexStr, splitstr)
    .map((code) => String.fromCharCode(code))
    .join('')
}

/** Converts characters to their hexadecimal codes. Codes below 16 have a single digit. */
export function ascii2hex(text: string): string {
  return text
    .split('')
    .map((character) => character.charCodeAt(0).toString(16))
    .join('')
}

export function any2dec(text: Text, radix = 16): number | false {
  if (!text || !RADIXES.includes(Math.trunc(radix))) return false
  return parseInt(text.trim(), radix)
}

export function bin2hex(text: Text): string | false {
  const value = any2dec(text, 2)
  return value !== false && value.toString(16)
}

/** Converts digits to bits, four for each, highest first. Returns false for invalid digits. */
export function hex2bin(str: Text, radix = 16): string[] | false {
  if (!str || !RADIXES.includes(Math.trunc(radix))) return false
  const digits = Array.from(str.trim(), (digit) => parseInt(digit, radix))
  return !digits.includes(NaN) && digits.flatMap((digit) => [...digit.toString(2).padStart(4, '0')])
}

/** Splits a received message into bytes, as upper-case text. Empty values are returned unchanged. */
export function decodeBefore(hexStr: Text, splitstr = ''): string[] | false | '' | null | undefined {
  if (hexStr === '' || hexStr == null) return hexStr
  return pairs(without(hexStr.trim(), splitstr).replace(/[- :]/g, '').toUpperCase())
}
