import { expect, test } from 'vitest'
import { stage } from './stage.ts'

const HACK = 'hacked=1'
// Only a real browser reads HTML with all its quirks, so these are no unit tests.
const attacks = {
  script: `<script>${HACK}</script><template><script>${HACK}</script></template>`,
  'event attributes': `<img src=x onerror=${HACK}><details open ontoggle=${HACK}>x</details><video><source onerror=${HACK}></video>
    <input autofocus onfocus=${HACK}><p onclick=${HACK} onpointerdown=${HACK}>x</p><img src="x" ONERROR
    =${HACK} /><p/onmouseover=${HACK}>x`,
  'addresses that run': `<a href="javascript:${HACK}">x</a><a href=" jav&#9;ascript&colon;${HACK}">x</a><a href="\u0001javascript:${HACK}">x</a>
    <a href="data:text/html,<script>opener.${HACK}</script>">x</a><iframe src="javascript:parent.${HACK}"></iframe>
    <iframe srcdoc="<script>parent.${HACK}</script>"></iframe><object data="javascript:${HACK}"></object><embed src="javascript:${HACK}">`,
  drawings: `<svg onload=${HACK}><script>${HACK}</script><animate onbegin=${HACK} attributeName=x dur=1s></svg>
    <svg><a xlink:href="javascript:${HACK}"><text y=20>x</text></a><foreignObject><iframe srcdoc="<script>parent.${HACK}</script>"></foreignObject></svg>`,
  'text that changes when it is read again': `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=${HACK}&gt;">
    </table></mtext></math><noscript><p title="</noscript><img src=x onerror=${HACK}>"></noscript>
    <form><math><mtext></form><form><mglyph><style></math><img src onerror=${HACK}>
    <svg></p><style><a id="</style><img src=1 onerror=${HACK}>">`,
  forms: `<form action="https://evil.example"><input name=pwd><textarea></textarea><select><option>x</select>
    <button formaction="javascript:${HACK}">登录</button></form><form id=f></form><button form=f>x</button>`,
  'page-wide changes': `<base href="https://evil.example/"><meta http-equiv=refresh content="0;url=https://evil.example">
    <style>#own { display: none }</style><link rel=stylesheet href="data:text/css,%23own{display:none}">
    <img name=stage><p id=stage class="van-overlay">x</p><a name=cookie>x</a>`,
  'styles that cover the page': `<div style="position:fixed;inset:0;z-index:9999;background:red">x</div>
    <div style="POSITION : absolute !important;top:0;width:100vw;height:100vh">x</div>
    <div style="margin:-999px;padding:999px;background:red">x</div><div style="transform:scale(99)">x</div>
    <p style="height:20px;outline:2000px solid red;box-shadow:0 0 0 2000px red">x</p>`,
}
const UNWANTED =
  'script, style, link, meta, base, template, noscript, iframe, object, embed, svg, math, form, input, button, select, textarea'

const page = stage('src/kit/html/stage.fixture.ts')

/** Puts the text on the page and taps on everything in it; what is wrong then. */
async function faultsOf(html: string): Promise<string[]> {
  await page().evaluate((text) => window.stage.show(text), html)
  await page().waitForTimeout(300)
  return page().evaluate((unwanted) => {
    const text = document.querySelector('.html')!
    const all = [...text.querySelectorAll<HTMLElement>('*')]
    for (const element of all) element.click()
    const own = document.querySelector('#own')!
    own.scrollIntoView({ block: 'center' })
    const { x, y, width, height } = own.getBoundingClientRect()
    const attributes = all.flatMap((element) => [...element.attributes])
    const checks = {
      'something ran': 'hacked' in window,
      'the page is another': location.host !== 'school.example',
      'a shared name is taken': document.querySelector('[id="stage"], [name], .van-overlay') !== null,
      'the button below is covered': document.elementFromPoint(x + width / 2, y + height / 2) !== own,
      'an element is left': text.querySelector(unwanted) !== null,
      'an attribute is left': attributes.some(
        ({ name, value }) => /^on/i.test(name) || /script:/i.test(value),
      ),
    }
    return Object.entries(checks).flatMap(([fault, isSo]) => (isSo ? fault : []))
  }, UNWANTED)
}

for (const [name, html] of Object.entries(attacks)) {
  test.sequential(`rich text is shown without ${name}`, async () => expect(await faultsOf(html)).toEqual([]))
}

test.sequential('rich text keeps its media and tells of taps', async () => {
  const html = `<p><img src="/uploads/a.jpg" alt="a" onerror=${HACK}></p><video src="/uploads/b.mp4" poster="/uploads/b.jpg"></video>
    <audio src="/uploads/c.mp3" name="寄语"></audio><a href="/uploads/d.docx" data-name="教案.docx">教案</a>`
  expect(await faultsOf(html)).toEqual([])
  const { told, addresses } = await page().evaluate(() => ({
    told: window.stage.told.slice(-2),
    addresses: [...document.querySelectorAll('.html [src]')].map((media) => media.getAttribute('src')),
  }))
  expect(addresses).toEqual(
    ['a.jpg', 'b.mp4', 'c.mp3'].map((name) => expect.stringMatching(`^http.+/uploads/${name}$`)),
  )
  expect(told).toMatchObject([{ index: 0 }, { href: '/uploads/d.docx', 'data-name': '教案.docx' }])
  await page().getByText('寄语').waitFor()
})

declare global {
  interface Window {
    stage: { told: unknown[]; show(html: string): void }
  }
}
