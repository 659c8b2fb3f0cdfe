/** Creates short sounds, so that the gallery needs neither files nor a server. */

const SAMPLE_RATE = 8000
const HEADER_SIZE = 44
const NOTES = [262, 330, 392, 523]
const NOTE_TIME = 0.25
const SILENCE = 128
const LOUDNESS = 60

function header(size: number): ArrayBuffer {
  const view = new DataView(new ArrayBuffer(HEADER_SIZE))
  const text = (at: number, word: string) =>
    [...word].forEach((letter, i) => view.setUint8(at + i, letter.charCodeAt(0)))
  text(0, 'RIFF')
  view.setUint32(4, HEADER_SIZE - 8 + size, true)
  text(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, SAMPLE_RATE, true)
  view.setUint32(28, SAMPLE_RATE, true)
  view.setUint16(32, 1, true)
  view.setUint16(34, 8, true)
  text(36, 'data')
  view.setUint32(40, size, true)
  return view.buffer
}

/** The address of a tune with this length in seconds. `key` changes its pitch, to tell several apart. */
export function tune(seconds: number, key = 1): string {
  const samples = Uint8Array.from({ length: seconds * SAMPLE_RATE }, (_, i) => {
    const time = i / SAMPLE_RATE
    const note = NOTES[Math.floor(time / NOTE_TIME) % NOTES.length] * key
    const fading = 1 - (time % NOTE_TIME) / NOTE_TIME
    return SILENCE + LOUDNESS * fading * Math.sin(2 * Math.PI * note * time)
  })
  return URL.createObjectURL(new Blob([header(samples.length), samples], { type: 'audio/wav' }))
}
