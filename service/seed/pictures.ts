/*
 * Turns the address of a picture into SVG text whenever it is asked for, storing nothing.
 * `drawPicture` first deals with the addresses under the guides' folder, then splits any other
 * into a kind and a name and passes the name to the painter for that kind. Most painters here
 * reduce the name to a number with `seedOf`, from which `pick` chooses colours; departments use
 * the number in their name directly.
 */
import app from '../../src/kit/icons/iconfont.json' with { type: 'json' }
import basic from '../../src/kit/icons/basic.json' with { type: 'json' }
import bureau from '../../src/kit/icons/bureau.json' with { type: 'json' }
import { drawGuide, drawScreenshot } from './screens.ts'
import { CAMPUS_VIEWS, drawScene } from './scenes.ts'

// Creates the demo's pictures as SVG. Each depends only on its address, so that people always have the same face.

const SKIN = ['#f6d2b4', '#f0c39c', '#e8b48a', '#fadcc4']
const HAIR = ['#2b2320', '#3d2c22', '#1e1b1a', '#54402f']
const CLOTHES = ['#5784f7', '#41b883', '#ff8d1a', '#e86a7a', '#8880fe', '#33b8b7', '#f2b134', '#6a7bfc']
const BACKGROUNDS = ['#dfe9ff', '#dcf5ea', '#ffeedb', '#fde3e7', '#ebe9ff', '#d9f3f3', '#fff4d6', '#e4e8ff']

/**
 * The order of the letters counts, and the remainder keeps the result below 1000003. The name "a"
 * gives 7 * 31 + 97 = 314. Changing a constant here gives everyone another face.
 */
function seedOf(name: string): number {
  let seed = 7
  for (const letter of name) seed = (seed * 31 + letter.codePointAt(0)!) % 1000003
  return seed
}

/**
 * Dividing by a different `step` for each list keeps the choices from moving in lockstep. Seed 314
 * gives skin 104 % 4 = 0 with step 3, but hair 62 % 4 = 2 with step 5.
 */
function pick<T>(from: T[], seed: number, step: number): T {
  return from[Math.floor(seed / step) % from.length]!
}

function svg(width: number, height: number, body: string): string {
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${body}</svg>`
}

function face(name: string): string {
  const seed = seedOf(name)
  const skin = pick(SKIN, seed, 3)
  const hair = pick(HAIR, seed, 5)
  // `Register.add` ends the avatar's name with the gender, as in "usr1001-2".
  const isWoman = name.endsWith('-2')
  const longHair = `<path d="M36 62c0-38 88-38 88 0v50c-8 10-18 6-18-4V74H54v34c0 10-10 14-18 4z" fill="${hair}"/>`
  const fringe =
    seed % 2
      ? 'M46 66c4-30 64-34 68 0-20-2-40-8-46-18-4 10-12 16-22 18z'
      : 'M46 64c0-36 68-36 68 0-18-14-50-14-68 0z'
  const glasses =
    '<g fill="none" stroke="#4a4a55" stroke-width="2.5"><circle cx="67" cy="76" r="9"/><circle cx="93" cy="76" r="9"/><path d="M76 76h8"/></g>'
  // Later shapes cover earlier ones: long hair lies behind the shoulders and the face, while the
  // fringe and the glasses must come after the face to be seen.
  return svg(
    160,
    160,
    `<rect width="160" height="160" fill="${pick(BACKGROUNDS, seed, 7)}"/>` +
      (isWoman ? longHair : '') +
      `<path d="M24 160c0-34 26-48 56-48s56 14 56 48z" fill="${pick(CLOTHES, seed, 11)}"/>` +
      `<path d="M68 98h24v18c0 12-24 12-24 0z" fill="${skin}"/><ellipse cx="80" cy="76" rx="32" ry="36" fill="${skin}"/>` +
      `<path d="${fringe}" fill="${hair}"/><circle cx="67" cy="77" r="3.4" fill="#2b2320"/><circle cx="93" cy="77" r="3.4" fill="#2b2320"/>` +
      `<path d="M70 92c5 6 15 6 20 0" fill="none" stroke="#a8574a" stroke-width="2.6" stroke-linecap="round"/>` +
      (seed % 5 === 0 ? glasses : ''),
  )
}

/** The picture of a school, such as "sch101-2", drawn as one of the scenes. */
function campus(name: string): string | undefined {
  // The view's number counts from 1 and the seed comes from the code alone, so all views of a
  // school share one seed. A name without a number gets the first view.
  const [code = '', number = '1'] = name.split('-')
  return drawScene(CAMPUS_VIEWS[Number(number) - 1] ?? '', seedOf(code))
}

/** Drawings for departments, by the number of their picture; 0 is for all others. */
const MATTERS = [
  basic['more-filled'],
  ...[app['icon-office'], bureau['icon-cadre'], app['icon-salary'], bureau['icon-teach'], app['icon-baoxiu']],
  ...[
    bureau['icon-home'],
    app['icon-dudao'],
    bureau['icon-security'],
    bureau['icon-sports'],
    bureau['icon-book'],
  ],
  ...[
    app['icon-enroll'],
    bureau['icon-dianjiao'],
    bureau['icon-exam'],
    bureau['icon-rule'],
    bureau['icon-policy'],
  ],
  ...[bureau['icon-team'], bureau['icon-moral']],
]

function department(name: string): string {
  // "depart12" gives 12: colour 12 % 8 = 4 and drawing 12 of the 18 in `MATTERS`. From 18 on, the
  // drawings start again at 0.
  const number = Number(name.replace('depart', ''))
  return svg(
    120,
    120,
    `<rect width="120" height="120" rx="30" fill="${pick(CLOTHES, number, 1)}"/>` +
      `<path transform="translate(26 26) scale(.266)" fill="#fff" d="${MATTERS[number % MATTERS.length]}"/>`,
  )
}

/** A coloured tile with two figures, for groups, classes and logos. */
function tile(name: string): string {
  const seed = seedOf(name)
  return svg(
    120,
    120,
    `<rect width="120" height="120" rx="26" fill="${pick(CLOTHES, seed, 1)}"/>` +
      '<g fill="#fff"><circle cx="46" cy="48" r="14"/><path d="M20 90c0-18 12-26 26-26s26 8 26 26z"/></g>' +
      '<g fill="#fff" opacity=".7"><circle cx="80" cy="44" r="11"/><path d="M78 60c16-2 24 10 24 24H80c0-10-2-18-8-22z"/></g>',
  )
}

const POSTER = svg(
  640,
  360,
  '<rect width="640" height="360" fill="#2c3445"/><circle cx="320" cy="180" r="52" fill="#fff" opacity=".85"/><path d="M302 152l46 28-46 28z" fill="#2c3445"/>',
)

const GUIDES = '/uploads/soft/dellby/'
const DEFAULT_BACKGROUND = `${GUIDES}back.jpg`

/**
 * The keys must equal the kind that the pattern in `drawPicture` cuts out, including "image/".
 */
const painters: Record<string, (name: string) => string | undefined> = {
  avatar: face,
  'image/campus': campus,
  'image/scene': (name) => drawScene(name, seedOf(name)),
  'image/screen': drawScreenshot,
  'image/depart': department,
  'image/logo': tile,
  'image/class': tile,
  'image/group': tile,
}

/** The picture for an address; undefined if there is none. Uploaded videos have a poster. */
export function drawPicture(address: string, hasVideo: (name: string) => boolean): string | undefined {
  // Has to come before the next check, which would also match this address.
  if (address === DEFAULT_BACKGROUND) return drawScene('openday', 0)
  if (address.startsWith(GUIDES)) return drawGuide(address.slice(GUIDES.length))
  // "/uploads/image/depart/depart3.svg" gives the kind "image/depart" and the name "depart3". The
  // extension is dropped, so a ".jpg" address gets SVG too. Without a match, the kind is empty and
  // no painter is found.
  const [, kind = '', name = ''] =
    /^\/uploads\/(avatar|image\/\w+|screenshot)\/([^/]+)\.\w+$/.exec(address) ?? []
  // A poster's name is the video's with "-1" added, so "sun-1" asks for "sun".
  if (kind === 'screenshot') return hasVideo(name.replace(/-1$/, '')) ? POSTER : undefined
  return painters[kind]?.(name)
}
