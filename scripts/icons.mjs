// Draws the pictures in public/static/images and the icons of the native apps: `node scripts/icons.mjs`, after a change
// here. Then run `pngquant --quality 90-100 --ext .png --force` on those in public/static/images: it makes them a third
// smaller, and every first start has to load them.
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { chromium } from 'playwright-core'
import { findChromium } from './chromium.mjs'

const FOLDER = new URL('../public/static/images/', import.meta.url)
const SHELL_ICONS = new URL('./shell/icons/', import.meta.url)
const EDITIONS = new URL('../src/config/editions.json', import.meta.url)
const PLAIN = '#7A7E83'
const CHOSEN = '#5784F7'
const SOFT = '#DCE6FF'
// In px: three times the size at which the tab bar shows the icons, for sharp screens.
const TAB_SIZE = 72

// The tab icons as SVG paths in a box of 24 x 24: `fill` is the soft area of the selected tab, `lines` the outline.
const tabs = {
  index: {
    fill: 'M4.5 10.5 12 4.2l7.5 6.3v7.7a1.8 1.8 0 0 1-1.8 1.8H6.3a1.8 1.8 0 0 1-1.8-1.8z',
    lines: 'M9.7 20v-5a1 1 0 0 1 1-1h2.6a1 1 0 0 1 1 1v5',
  },
  lesson: {
    fill: 'M6 4.5h12a2.5 2.5 0 0 1 2.5 2.5v10a2.5 2.5 0 0 1-2.5 2.5H6A2.5 2.5 0 0 1 3.5 17V7A2.5 2.5 0 0 1 6 4.5z',
    lines: 'M10 9v6l5-3z',
  },
  grid: {
    fill: ['4 4', '13.5 4', '4 13.5', '13.5 13.5']
      .map(
        (corner) =>
          `M${corner}m1.5 0h3.5a1.5 1.5 0 0 1 1.5 1.5v3.5a1.5 1.5 0 0 1-1.5 1.5h-3.5a1.5 1.5 0 0 1-1.5-1.5v-3.5a1.5 1.5 0 0 1 1.5-1.5z`,
      )
      .join(''),
    lines: '',
  },
  contact: {
    fill: 'M7 3.5h10.5a2 2 0 0 1 2 2v13a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2v-13a2 2 0 0 1 2-2z',
    lines:
      'M3.5 8H6M3.5 12H6M3.5 16H6M12.3 11.6a2 2 0 1 0 0-4 2 2 0 0 0 0 4zM8.8 16.3c.3-1.8 1.6-2.8 3.5-2.8s3.2 1 3.5 2.8',
  },
  mine: {
    fill: 'M12 11.6a3.9 3.9 0 1 0 0-7.8 3.9 3.9 0 0 0 0 7.8zM4.6 20.2c.5-3.7 3.3-5.7 7.4-5.7s6.9 2 7.4 5.7z',
    lines: '',
  },
}

function tabIcon({ fill, lines }, chosen) {
  const stroke = chosen ? CHOSEN : PLAIN
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="100%" height="100%" fill="none"
    stroke="${stroke}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">
    <path d="${fill}" fill="${chosen ? SOFT : 'none'}"/><path d="${lines}"/></svg>`
}

// The logo: an open book under a rising sun, on the colour of the edition.
const logo = (
  ground,
  corner = 22,
) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96" width="100%" height="100%">
  <rect width="96" height="96" rx="${corner}" fill="${ground}"/>
  <circle cx="48" cy="35" r="11" fill="#FFD66B"/>
  <path d="M48 72c-7-6-16-8-28-8V42c12 0 21 2 28 8 7-6 16-8 28-8v22c-12 0-21 2-28 8z" fill="#fff"/>
  <path d="M48 50v22" stroke="${ground}" stroke-width="3" stroke-linecap="round"/></svg>`

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()

async function draw(name, size, svg, folder = FOLDER) {
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(`<body style="margin:0;height:100vh;line-height:0">${svg}</body>`)
  await writeFile(new URL(`${name}.png`, folder), await page.screenshot({ omitBackground: true }))
}

await mkdir(FOLDER, { recursive: true })
for (const [name, shape] of Object.entries(tabs)) {
  await draw(name, TAB_SIZE, tabIcon(shape, false))
  await draw(`${name}_after`, TAB_SIZE, tabIcon(shape, true))
}
await draw('logo', 192, logo(CHOSEN))
for (const [name, { colour }] of Object.entries(JSON.parse(await readFile(EDITIONS, 'utf8')))) {
  // iOS rounds the corners itself, and the App Store refuses transparent icons.
  await draw(name, 1024, logo(colour, 0), SHELL_ICONS)
  await draw(`${name}-rounded`, 288, logo(colour), SHELL_ICONS)
}
await browser.close()
