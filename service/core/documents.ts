// Creates small, valid files in memory, for seeds and downloads.
import { crc32 } from 'node:zlib'

/** Encodes numbers in little-endian order, each given as [number of bytes, value]. */
function numbers(...fields: [2 | 4, number][]): Buffer {
  // For example, [2, 0x800] becomes the bytes 00 08. A value that doesn't fit its size throws.
  return Buffer.concat(
    fields.map(([size, value]) => {
      const bytes = Buffer.alloc(size)
      bytes.writeUIntLE(value, 0, size)
      return bytes
    }),
  )
}

const ZIP_VERSION = 20
const UTF8_NAMES = 0x800
/**
 * DOS dates keep the day in bits 0 to 4, the month in bits 5 to 8 and the years since 1980 above
 * them, so 0x21 is 1 January 1980. A fixed date also makes equal input give equal bytes.
 */
const FIRST_DOS_DATE = 0x21

/** Creates an uncompressed ZIP file. The content is given by path. */
export function zipOf(files: Record<string, Uint8Array | string>): Buffer {
  const entries: Buffer[] = []
  const directory: Buffer[] = []
  // Where the next entry starts, counted from the beginning of the file. The directory needs it to
  // point at each entry.
  let offset = 0
  for (const [path, content] of Object.entries(files)) {
    const [name, data] = [Buffer.from(path), Buffer.from(content)]
    // These fields are the same in the entry and in the directory, so they are built once. Method
    // 0 means stored, hence the data length appears twice, as compressed and as full size. The
    // name's length is in bytes, not characters.
    const header = Buffer.concat([
      numbers([2, ZIP_VERSION], [2, UTF8_NAMES], [2, 0], [2, 0], [2, FIRST_DOS_DATE]),
      numbers([4, crc32(data)], [4, data.length], [4, data.length], [2, name.length], [2, 0]),
    ])
    const entry = Buffer.concat([Buffer.from('PK\x03\x04'), header, name, data])
    const place = numbers([2, 0], [2, 0], [2, 0], [4, 0], [4, offset])
    directory.push(Buffer.concat([Buffer.from('PK\x01\x02'), numbers([2, ZIP_VERSION]), header, place, name]))
    entries.push(entry)
    offset += entry.length
  }
  const index = Buffer.concat(directory)
  // By now `offset` is the length of all entries, which is where the directory starts. The count
  // appears twice, for this disk and for the whole archive.
  const end = numbers(
    [4, 0],
    [2, entries.length],
    [2, entries.length],
    [4, index.length],
    [4, offset],
    [2, 0],
  )
  return Buffer.concat([...entries, index, Buffer.from('PK\x05\x06'), end])
}

const SCHEMAS = 'http://schemas.openxmlformats.org'

/** Creates a Word document (.docx) from plain paragraphs. */
export function docxOf(paragraphs: string[]): Buffer {
  const body = paragraphs.map((line) => `<w:p><w:r><w:t>${escapeMarkup(line)}</w:t></w:r></w:p>`).join('')
  return zipOf({
    '[Content_Types].xml':
      `<Types xmlns="${SCHEMAS}/package/2006/content-types">` +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>',
    '_rels/.rels':
      `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">` +
      `<Relationship Id="main" Type="${SCHEMAS}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  })
}

/** Escapes text for use in HTML or XML, including quoted attributes. */
export function escapeMarkup(text: string): string {
  // A single pass, so the & of a new reference is not escaped again: <b> becomes &#60;b&#62;.
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}

/** Creates a PDF with A4 pages, given as the lines of each page. ASCII only, since it contains no font. */
export function pdfOf(pages: string[][]): Buffer {
  // Objects 1 to 3 are the catalog, the page list and the font. Each page then takes two numbers,
  // itself and its content: 4 and 5 for the first, 6 and 7 for the second. The order of `objects`
  // must match this.
  const pageId = (index: number) => 4 + index * 2
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => `${pageId(index)} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap((lines, index) => {
      // Parentheses delimit PDF strings, so they and backslashes are escaped. T* moves down by the
      // 40 points that TL sets.
      const shown = lines.map((line) => `(${line.replace(/[\\()]/g, '\\$&')}) Tj T*`).join(' ')
      const stream = `BT /F1 18 Tf 40 TL 64 760 Td ${shown} ET`
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> /Contents ${pageId(index) + 1} 0 R >>`,
        `<< /Length ${stream.length} >>\nstream\n${stream}\nendstream`,
      ]
    }),
  ]
  let body = '%PDF-1.4\n'
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`
  for (const [index, object] of objects.entries()) {
    // The offset must be noted before the object is appended. Characters can be counted as bytes
    // because latin1 writes one byte for each. Every table row must be exactly 20 bytes long,
    // including the space before the line break.
    table += `${String(body.length).padStart(10, '0')} 00000 n \n`
    body += `${index + 1} 0 obj\n${object}\nendobj\n`
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`
  return Buffer.from(body + table + trailer, 'latin1')
}

const SAMPLE_RATE = 8000
const SAMPLES_PER_NOTE = SAMPLE_RATE / 2

/** Creates a sound (.wav) of notes, half a second each, given in semitones above the concert pitch A. */
export function wavOf(notes: number[]): Buffer {
  const samples = Buffer.alloc(notes.length * SAMPLES_PER_NOTE * 2)
  for (let index = 0; index < samples.length / 2; index += 1) {
    // Twelve semitones double the frequency: 0 gives 440 Hz, 12 gives 880 Hz.
    const frequency = 440 * 2 ** (notes[Math.floor(index / SAMPLES_PER_NOTE)] / 12)
    const elapsed = index % SAMPLES_PER_NOTE
    const wave = Math.sin((2 * Math.PI * frequency * elapsed) / SAMPLE_RATE)
    // Each note starts at zero and fades out evenly, so that notes join without a click. The peak
    // of 9000 stays well within 16 bits.
    samples.writeInt16LE(Math.round(9000 * wave * (1 - elapsed / SAMPLES_PER_NOTE)), index * 2)
  }
  // The first size counts what follows it: 4 bytes for WAVE, 24 for the format chunk and 8 for the
  // data chunk's header make 36, plus the samples. The format is PCM with one channel and 2 bytes
  // per sample.
  return Buffer.concat([
    Buffer.from('RIFF'),
    numbers([4, 36 + samples.length]),
    Buffer.from('WAVEfmt '),
    numbers([4, 16], [2, 1], [2, 1], [4, SAMPLE_RATE], [4, SAMPLE_RATE * 2], [2, 2], [2, 16]),
    Buffer.from('data'),
    numbers([4, samples.length]),
    samples,
  ])
}
