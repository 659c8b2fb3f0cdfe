export const photo = {
  name: '照片.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="80"><circle cx="30" cy="40" r="28" fill="tan"/></svg>',
  ),
}
