// Reads and writes the first worksheet of an Excel file (.xlsx) as rows of texts.
import { strFromU8, unzipSync } from 'fflate'
import { escapeMarkup, zipOf } from '../core/index.ts'

const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN = `${SCHEMAS}/spreadsheetml/2006/main`
const RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`
const SHEET_TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
/**
 * Compared with the unpacked size the archive states for a part. A larger part is skipped, and if
 * that leaves no sheet, `readWorkbook` throws.
 */
const MAX_PART_SIZE = 20 * 1024 * 1024
const ENTITIES: Partial<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

interface SheetRow {
  /** the row's number in Excel, from 1 */
  row: number
  /** by column letter */
  cells: Map<string, string>
}

/** Creates an Excel file with up to 26 columns. All cells are text, as Excel would round ID numbers. */
export function workbookOf(rows: string[][]): Buffer {
  // Column 0 becomes A and 25 becomes Z; beyond that the character is no letter. `s="1"` picks the
  // second `xf` in styles.xml, the text format, and `inlineStr` keeps the text in the cell, so no
  // shared strings are needed.
  const cell = (value: string, column: number, row: number) =>
    `<c r="${String.fromCharCode(65 + column)}${row}" s="1" t="inlineStr"><is><t>${escapeMarkup(value)}</t></is></c>`
  const lines = rows.map(
    (values, at) =>
      `<row r="${at + 1}">${values.map((value, column) => cell(value, column, at + 1)).join('')}</row>`,
  )
  // Each key serves as both the id and the end of the type. The workbook part refers to its sheet
  // by `r:id="worksheet"`, so renaming that key breaks the link.
  const relations = (targets: Record<string, string>) =>
    `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${Object.entries(targets)
      .map(([type, target]) => `<Relationship Id="${type}" Type="${RELATIONS}/${type}" Target="${target}"/>`)
      .join('')}</Relationships>`
  const part = (name: string, type: string) =>
    `<Override PartName="/xl/${name}.xml" ContentType="${SHEET_TYPES}.${type}+xml"/>`
  return zipOf({
    '[Content_Types].xml':
      `<Types xmlns="${SCHEMAS}/package/2006/content-types">` +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      `${part('workbook', 'sheet.main')}${part('worksheets/sheet1', 'worksheet')}${part('styles', 'styles')}</Types>`,
    '_rels/.rels': relations({ officeDocument: 'xl/workbook.xml' }),
    'xl/_rels/workbook.xml.rels': relations({ worksheet: 'worksheets/sheet1.xml', styles: 'styles.xml' }),
    'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONS}"><sheets><sheet name="名单" sheetId="1" r:id="worksheet"/></sheets></workbook>`,
    'xl/styles.xml':
      `<styleSheet xmlns="${MAIN}"><fonts><font/></fonts><fills><fill/></fills><borders><border/></borders>` +
      '<cellXfs><xf/><xf numFmtId="49" applyNumberFormat="1"/></cellXfs></styleSheet>',
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${MAIN}"><cols><col min="1" max="26" width="22" style="1" customWidth="1"/></cols><sheetData>${lines.join('')}</sheetData></worksheet>`,
  })
}

function elements(xml: string, tag: string) {
  // The tag must be followed by a space, `/>` or `>`, so `c` doesn't match `<cols>`. The content
  // ends at the first closing tag, so this suits only elements that don't contain their own kind.
  const pattern = new RegExp(`<${tag}(\\s[^>]*?)?(?:/>|>([^]*?)</${tag}>)`, 'g')
  return [...xml.matchAll(pattern)].map(([, attributes = '', inner = '']) => ({
    inner,
    // The space before the name keeps `r` from matching the end of a longer name such as `xr`.
    attribute: (name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(attributes)?.[1] ?? '',
  }))
}

/** The text of a cell. If it is formatted, it consists of several parts. */
function textIn(xml: string, tag: string): string {
  const runs = elements(xml, tag).map(({ inner }) => inner)
  return runs
    .join('')
    .replace(/&(#?)(\w+);/g, (all, isNumber, name) =>
      isNumber ? String.fromCodePoint(Number(`0${name}`)) : (ENTITIES[name] ?? all),
    )
}

/** Reads the rows that aren't empty. Throws if it isn't an Excel file. */
export function readWorkbook(bytes: Uint8Array): SheetRow[] {
  const parts = unzipSync(bytes, {
    filter: ({ name, originalSize }) =>
      /^xl\/(sharedStrings|worksheets\/sheet\d+)\.xml$/.test(name) && originalSize <= MAX_PART_SIZE,
  })
  // Sorted as text, by file name: sheet1 comes before sheet10, and that before sheet2.
  const [sheet] = Object.keys(parts)
    .filter((name) => name.includes('worksheets'))
    .sort()
  if (!sheet) throw new Error('The archive holds no sheet')
  const strings = elements(strFromU8(parts['xl/sharedStrings.xml'] ?? new Uint8Array()), 'si')
  const rows = elements(strFromU8(parts[sheet]), 'row').map(({ inner, attribute }) => {
    const cells = elements(inner, 'c').map((cell): [string, string] => {
      const value = textIn(cell.inner, 'v')
      // With type `s`, the value is an index into the shared strings: `<c r="B3"
      // t="s"><v>4</v></c>` gives column B and the text of `strings[4]`. Other cells hold their
      // text themselves, or just a value, as numbers do.
      const runs = cell.attribute('t') === 's' ? strings[Number(value)].inner : cell.inner
      return [cell.attribute('r').replace(/\d+$/, ''), (textIn(runs, 't') || value).trim()]
    })
    return { row: Number(attribute('r')), cells: new Map(cells.filter(([, value]) => value)) }
  })
  // Rows keep their Excel number, so after dropping empty ones the position in the result can
  // differ from it.
  return rows.filter(({ cells }) => cells.size)
}
