type Text = string | null | undefined

const RADIXES = [2, 8, 10, 16]

function without(text: string, separator: string): string {
  return separator ? text.replaceAll(separator, '') : text
}

/** False for an empty text or an odd number of digits. */
function pairs(text: string): string[] | false {
  const digits = text.replace(/^0x/i, '')
  return text !== '' && digits.length % 2 === 0 && (digits.match(/../gs) ?? [])
}

/** Empty when the text isn't whole bytes in hexadecimal. */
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

/** Lower case, two digits a byte. */
export function ab2hex(buffer: ArrayBuffer | null | undefined, splitstr = ''): string {
  if (!buffer) return ''
  return Array.from(new Uint8Array(buffer), (byte) => byte.toString(16).padStart(2, '0')).join(splitstr)
}

export function hex2str(hexStr: Text, splitstr = ''): string {
  return hex2decArr(hexStr, splitstr)
    .map((code) => String.fromCharCode(code))
    .join('')
}

/** Codes below 16 give a single digit. */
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

/** Four bits a digit, top bit first; false when a character is no digit of the radix. */
export function hex2bin(str: Text, radix = 16): string[] | false {
  if (!str || !RADIXES.includes(Math.trunc(radix))) return false
  const digits = Array.from(str.trim(), (digit) => parseInt(digit, radix))
  return !digits.includes(NaN) && digits.flatMap((digit) => [...digit.toString(2).padStart(4, '0')])
}

/** A received frame as upper-case byte texts; an empty input is returned as it came. */
export function decodeBefore(hexStr: Text, splitstr = ''): string[] | false | '' | null | undefined {
  if (hexStr === '' || hexStr == null) return hexStr
  return pairs(without(hexStr.trim(), splitstr).replace(/[- :]/g, '').toUpperCase())
}
