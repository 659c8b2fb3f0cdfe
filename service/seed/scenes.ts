// Pictures of school life, 750 × 400, drawn from a few figures and objects.

const WIDTH = 750
const HEIGHT = 400

/**
 * Roofs, flags, balloons and books take their colours from here too, so a new order recolours them
 * all.
 */
const SHIRTS = ['#5784f7', '#ff8d1a', '#e86a7a', '#41b883', '#8880fe', '#f2b134', '#33b8b7']
const HAIR = ['#2b2320', '#3d2c22', '#54402f']
const SKIN = ['#f6d2b4', '#f0c39c', '#fadcc4']

interface Weather {
  sky: string
  horizon: string
  hill: string
  ground: string
}
const SPRING: Weather = { sky: '#bfe0ff', horizon: '#f1f8ff', hill: '#a8dcb5', ground: '#7fc795' }
const AUTUMN: Weather = { sky: '#ffdcb8', horizon: '#fff6ea', hill: '#f3cf8e', ground: '#dcae62' }
const WINTER: Weather = { sky: '#c4d5ee', horizon: '#f3f7fd', hill: '#dfe9f5', ground: '#ffffff' }

/**
 * `at` counts from 0, and a count of 0 gives an empty string.
 */
const many = (count: number, draw: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => draw(at)).join('')
/**
 * Wraps round the end of the list: with seven shirts, 9 % 7 gives entry 2. `at` must be a whole
 * number from 0 up and the list must not be empty, since `!` only silences the type check.
 */
const pick = <T>(from: T[], at: number): T => from[at % from.length]!

/**
 * Paints from back to front, and the sky covers the whole picture, so a scene must call this
 * before it draws anything else. The cloud goes on the side away from the sun: a sun at 640 puts
 * it at 130.
 */
function outdoors({ sky, horizon, hill, ground }: Weather, sunAt: number): string {
  return (
    `<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky}"/><stop offset="1" stop-color="${horizon}"/></linearGradient></defs>` +
    `<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#sky)"/><circle cx="${sunAt}" cy="76" r="32" fill="#fff" opacity=".85"/>` +
    cloud(sunAt < 375 ? 560 : 130, 84) +
    `<path d="M0 270c160-70 300-60 420-20s220 30 330-30v180H0z" fill="${hill}"/><path d="M0 330c200-26 500-26 750 0v70H0z" fill="${ground}"/>`
  )
}

/**
 * The wall fills the whole picture, so this comes first as well. The floor starts at 318, exactly
 * where a shelf ends (60 + 258).
 */
function indoors(wall: string, floor: string): string {
  return (
    `<rect width="${WIDTH}" height="${HEIGHT}" fill="${wall}"/><rect y="318" width="${WIDTH}" height="82" fill="${floor}"/>` +
    '<rect y="312" width="750" height="8" fill="#fff" opacity=".6"/>'
  )
}

function cloud(x: number, y: number): string {
  return `<g fill="#fff" opacity=".8"><circle cx="${x}" cy="${y}" r="20"/><circle cx="${x + 26}" cy="${y - 8}" r="26"/><circle cx="${x + 54}" cy="${y}" r="18"/><rect x="${x}" y="${y}" width="56" height="20" rx="10"/></g>`
}

/**
 * `y` is the top of the trunk, not the foot as in `child`: a tree of size 60 at 286 meets the
 * ground at 346.
 */
function tree(x: number, y: number, size: number, leaves = '#5fb980'): string {
  return `<path d="M${x} ${y}v${size}" stroke="#8a6a4d" stroke-width="${size / 7}"/><circle cx="${x}" cy="${y - size / 4}" r="${size * 0.6}" fill="${leaves}"/><circle cx="${x - size / 5}" cy="${y - size / 2.4}" r="${size * 0.22}" fill="#fff" opacity=".18"/>`
}

/**
 * `y` is the top of the wall, with roof and flag above it. The door is drawn after the windows
 * because it overlaps their lowest row.
 */
function building(x: number, y: number, width: number, roof: string): string {
  // A column is a window of 24 and a gap of 16. A width of 360 gives floor(336 / 40) = 8 columns;
  // below 64 there are no windows.
  const columns = Math.floor((width - 24) / 40)
  // The last column has no gap after it, so 16 is added back before halving: 196 + 56 / 2 = 224
  // leaves 28 free on both sides.
  const left = x + (width - columns * 40 + 16) / 2
  return (
    `<rect x="${x}" y="${y}" width="${width}" height="170" rx="6" fill="#fff"/>` +
    `<path d="M${x - 16} ${y + 4}l${width / 2 + 16}-56 ${width / 2 + 16} 56z" fill="${roof}"/>` +
    many(columns * 3, (at) => {
      const place = `x="${left + (at % columns) * 40}" y="${y + 22 + Math.floor(at / columns) * 40}"`
      return `<rect ${place} width="24" height="26" rx="3" fill="${at % 5 === 2 ? '#ffe7ad' : '#d8e7ff'}"/>`
    }) +
    `<rect x="${x + width / 2 - 24}" y="${y + 120}" width="48" height="50" rx="4" fill="${roof}"/>` +
    `<path d="M${x + width / 2} ${y - 50}v-52" stroke="#9aa3b5" stroke-width="4"/><path d="M${x + width / 2 + 2} ${y - 100}h42l-9 12 9 12h-42z" fill="#e5484d"/>`
  )
}

/** A child with a height of 100 px, standing at `y`, with arms down or raised. */
function child(x: number, y: number, look: number, arms: 'down' | 'up' = 'down'): string {
  // One number sets the whole look: 3 gives the fourth shirt, the first skin and hair colours and,
  // being odd, bunches.
  const shirt = pick(SHIRTS, look)
  const skin = pick(SKIN, look)
  const reach = arms === 'up' ? 'M-20-42l-14-26M20-42l14-26' : 'M-18-44l-10 24M18-44l10 24'
  const tails =
    look % 2
      ? `<g fill="${pick(HAIR, look)}"><circle cx="-21" cy="-70" r="8"/><circle cx="21" cy="-70" r="8"/></g>`
      : ''
  // The group moves the origin to the feet, so the body has negative `y` values. Arms come before
  // the shirt and bunches before the head, which hide their inner ends.
  return (
    `<g transform="translate(${x} ${y})"><path d="M-8-14v14M8-14v14" stroke="#46506a" stroke-width="9" stroke-linecap="round"/>` +
    `<path d="${reach}" stroke="${skin}" stroke-width="8" stroke-linecap="round"/><rect x="-20" y="-52" width="40" height="42" rx="14" fill="${shirt}"/>${tails}` +
    `<circle cy="-72" r="20" fill="${skin}"/><path d="M-20-74c0-28 40-28 40 0-12-8-28-8-40 0z" fill="${pick(HAIR, look)}"/>` +
    '<circle cx="-7" cy="-70" r="2.2" fill="#2b2320"/><circle cx="7" cy="-70" r="2.2" fill="#2b2320"/><path d="M-5-62c3 4 7 4 10 0" fill="none" stroke="#a8574a" stroke-width="2" stroke-linecap="round"/></g>'
  )
}

function bunting(y: number): string {
  const flags = many(15, (at) => {
    // A quadratic curve sags by half the depth of its control point, so 52 in the string becomes
    // 26 here. Flag 7, in the middle, hangs the full 26 below `y`.
    const hang = y + 26 * Math.sin((Math.PI * (at + 0.5)) / 15)
    return `<path d="M${at * 50 + 10} ${hang}h30l-15 28z" fill="${pick(SHIRTS, at)}"/>`
  })
  return `<path d="M0 ${y}q375 52 750 0" fill="none" stroke="#fff" stroke-width="3"/>${flags}`
}

function balloon(x: number, color: number): string {
  return `<path d="M${x} 200q8 60-4 130" fill="none" stroke="#9aa3b5" stroke-width="2"/><ellipse cx="${x}" cy="176" rx="20" ry="25" fill="${pick(SHIRTS, color)}"/>`
}

function books(x: number, y: number, count: number): string {
  return many(count, (at) => {
    // The heights repeat as 44, 62, 56, 50. The tallest must stay below 66, the space between two
    // boards of `shelf`.
    const height = 44 + ((at * 7) % 4) * 6
    return `<rect x="${x + at * 16}" y="${y - height}" width="13" height="${height}" rx="2" fill="${pick(SHIRTS, at * 3 + count)}"/>`
  })
}

function shelf(x: number, width: number): string {
  // The boards lie at 132, 206 and 280. A width of 210 gives floor(190 / 16) = 11 books in a row.
  const rows = many(3, (at) => {
    const floor = 132 + at * 74
    return `${books(x + 12, floor, Math.floor((width - 20) / 16))}<rect x="${x}" y="${floor}" width="${width}" height="8" fill="#c99a66"/>`
  })
  return `<rect x="${x}" y="60" width="${width}" height="258" rx="6" fill="#e9c79b"/>${rows}`
}

/**
 * What comes later in a scene covers what came before, so the order of the parts is its depth.
 * Indoor scenes ignore both arguments.
 */
const scenes: Record<string, (roof: string, sunAt: number) => string> = {
  campus: (roof, sunAt) =>
    outdoors(SPRING, sunAt) +
    building(196, 168, 360, roof) +
    tree(96, 286, 60) +
    tree(640, 280, 64) +
    tree(700, 304, 44) +
    child(250, 384, 0) +
    child(300, 388, 3),

  track: (_, sunAt) =>
    outdoors(SPRING, sunAt) +
    tree(70, 240, 40) +
    tree(130, 232, 46) +
    tree(680, 232, 46) +
    '<path d="M0 318h750v82H0z" fill="#d9745c"/>' +
    many(3, (at) => `<path d="M0 ${340 + at * 20}h750" stroke="#fff" stroke-width="3" opacity=".8"/>`) +
    '<g fill="none" stroke="#fff" stroke-width="6"><path d="M300 306v-78h150v78"/></g><path d="M300 246h150M300 266h150M300 286h150M330 228v78M360 228v78M390 228v78M420 228v78" stroke="#fff" opacity=".6"/>' +
    child(190, 372, 2, 'up') +
    child(520, 360, 5, 'up') +
    '<circle cx="380" cy="352" r="13" fill="#fff" stroke="#46506a" stroke-width="3"/>',

  library: () =>
    indoors('#fdf3e3', '#e6c9a0') +
    shelf(40, 210) +
    shelf(500, 210) +
    '<rect x="290" y="60" width="170" height="130" rx="8" fill="#cfe6ff"/><path d="M375 60v130M290 125h170" stroke="#fff" stroke-width="8"/>' +
    child(330, 366, 1) +
    child(420, 366, 4) +
    '<path d="M350 300l26-8 26 8v24l-26-8-26 8z" fill="#fff" stroke="#c99a66" stroke-width="3"/>',

  sports: (_, sunAt) =>
    outdoors(AUTUMN, sunAt) +
    '<path d="M0 318h750v82H0z" fill="#d9745c"/><path d="M0 346h750M0 372h750" stroke="#fff" stroke-width="3" opacity=".8"/>' +
    bunting(30) +
    many(5, (at) => child(130 + at * 122, 376 - (at % 2) * 20, at, 'up')),

  // Children and open books share the step of 110. A book is 36 wide and starts 18 left of its
  // child's centre, so change both together.
  reading: () =>
    indoors('#eef3ff', '#d5dff5') +
    bunting(24) +
    shelf(32, 160) +
    many(4, (at) => child(280 + at * 110, 372, at + 2)) +
    many(
      4,
      (at) =>
        `<path d="M${262 + at * 110} 338l18-6 18 6v18l-18-6-18 6z" fill="#fff" stroke="#9db2e6" stroke-width="3"/>`,
    ),

  // The children come before the table so that they stand behind it. The vessels end at 286, the
  // table's top edge.
  science: () =>
    indoors('#e8f7f3', '#bfe3d8') +
    child(210, 330, 0) +
    child(390, 330, 3) +
    child(560, 330, 4) +
    '<rect x="90" y="286" width="570" height="22" rx="6" fill="#fff"/><path d="M120 308v70M630 308v70" stroke="#fff" stroke-width="14"/>' +
    '<path d="M290 286l-26 0 14-40v-24h-4v-8h32v8h-4v24l14 40z" fill="#8880fe" opacity=".85"/><circle cx="292" cy="196" r="7" fill="#8880fe" opacity=".5"/><circle cx="304" cy="174" r="10" fill="#8880fe" opacity=".35"/>' +
    '<path d="M470 286v-58h22v58z" fill="#ff8d1a" opacity=".85"/><path d="M130 286v-44h40v44z" fill="#41b883" opacity=".8"/><circle cx="120" cy="100" r="44" fill="none" stroke="#33b8b7" stroke-width="5"/><ellipse cx="120" cy="100" rx="70" ry="18" fill="none" stroke="#ff8d1a" stroke-width="5"/>',

  // The back row is drawn first. The front row is shifted by 36, about half the step of 74, to
  // stand in the gaps.
  choir: () =>
    indoors('#5b3a4e', '#8a5a4a') +
    '<path d="M0 0h120c0 160-40 260-120 300zM750 0H630c0 160 40 260 120 300z" fill="#d14b5c"/><path d="M375 0L170 330h410z" fill="#fff" opacity=".1"/>' +
    many(6, (at) => child(190 + at * 74, 318, at)) +
    many(5, (at) => child(226 + at * 74, 378, at + 3)) +
    '<g fill="#ffe7ad"><circle cx="330" cy="130" r="10"/><path d="M336 130V86l34-8v12l-26 6v34z"/><circle cx="450" cy="160" r="9"/><path d="M455 160v-46h8v46z"/></g>',

  planting: (_, sunAt) =>
    outdoors(SPRING, sunAt) +
    many(
      4,
      (at) =>
        `<path d="M${120 + at * 170} 372v-44" stroke="#8a6a4d" stroke-width="6"/><path d="M${120 + at * 170} 336c-26-4-30-26-30-34 22 0 30 14 30 34 0-26 10-42 34-44 0 24-12 42-34 44z" fill="#41a567"/>`,
    ) +
    child(205, 384, 1) +
    child(375, 384, 2) +
    child(545, 384, 5),

  // The snowflakes look scattered but are the same at every call: number 8 lands at 776 % 750 = 26
  // and 488 % 330 = 158.
  winter: (roof, sunAt) =>
    outdoors(WINTER, sunAt) +
    building(220, 176, 320, roof) +
    tree(110, 280, 56, '#f6fafe') +
    tree(650, 280, 56, '#f6fafe') +
    '<g fill="#fff" stroke="#d5e0ee" stroke-width="2"><circle cx="610" cy="368" r="26"/><circle cx="610" cy="326" r="18"/></g><path d="M610 328l18 4-18 4z" fill="#ff8d1a"/>' +
    child(180, 386, 2, 'up') +
    many(
      30,
      (at) => `<circle cx="${(at * 97) % 750}" cy="${(at * 61) % 330}" r="${2 + (at % 3)}" fill="#fff"/>`,
    ),

  openday: (roof, sunAt) =>
    outdoors(SPRING, sunAt) +
    building(196, 168, 360, roof) +
    bunting(20) +
    many(6, (at) => child(110 + at * 106, 386, at, at % 3 ? 'down' : 'up')) +
    balloon(66, 1) +
    balloon(690, 3),
}

/** The pictures at the top of a school's home page, by number. */
export const CAMPUS_VIEWS = ['campus', 'track', 'library']

/** The picture with this name. `seed` varies roofs and sun, so that schools look different. */
export function drawScene(name: string, seed: number): string | undefined {
  // Without the check for own keys, a name such as "toString" would find an inherited function.
  // Here `scene` hides the exported function of that name.
  const scene = Object.hasOwn(scenes, name) ? scenes[name] : undefined
  // Seed 9 gives the third colour for the roof and, being odd, the sun on the right. An unknown
  // name leaves `body` undefined, which is then returned.
  const body = scene?.(pick(SHIRTS, seed), seed % 2 ? 640 : 110)
  return (
    body &&
    `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}">${body}</svg>`
  )
}

/** The address of a picture. */
export const scene = (name: string) => `/uploads/image/scene/${name}.jpg`
