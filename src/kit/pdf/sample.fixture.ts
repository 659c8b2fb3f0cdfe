const hex = (text: string) =>
  [...text].map((sign) => sign.charCodeAt(0).toString(16).padStart(4, '0')).join('')

/** Creates a document with this many pages, in a Chinese font that isn't embedded. */
export function samplePdf(pages: number): Blob {
  const numbers = Array.from({ length: pages }, (_, index) => index + 1)
  const text = (page: number) =>
    `BT /F 26 Tf 72 740 Td <${hex(`第${page}页 教学计划`)}> Tj /F 15 Tf 0 -48 Td <${hex('三年级语文：认真朗读课文，背诵第二自然段。')}> Tj ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages} /Kids [${numbers.map((page) => `${3 + page * 2} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [4 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >> /DW 1000 /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>',
    ...numbers.flatMap((page) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F 3 0 R >> >> /Contents ${4 + page * 2} 0 R >>`,
      `<< /Length ${text(page).length} >>\nstream\n${text(page)}\nendstream`,
    ]),
  ]
  let file = '%PDF-1.4\n'
  const places = objects.map((object, index) => {
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const size = objects.length + 1
  file += `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF`
  return new Blob([file], { type: 'application/pdf' })
}
