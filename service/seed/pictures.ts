// The demo's pictures are drawn here, each from its own address, so the same person has the same face every day.

const SKIN = ['#f6d2b4', '#f0c39c', '#e8b48a', '#fadcc4']
const HAIR = ['#2b2320', '#3d2c22', '#1e1b1a', '#54402f']
const CLOTHES = ['#5784f7', '#41b883', '#ff8d1a', '#e86a7a', '#8880fe', '#33b8b7', '#f2b134', '#6a7bfc']
const BACKGROUNDS = ['#dfe9ff', '#dcf5ea', '#ffeedb', '#fde3e7', '#ebe9ff', '#d9f3f3', '#fff4d6', '#e4e8ff']

function seedOf(name: string): number {
  let seed = 7
  for (const letter of name) seed = (seed * 31 + letter.codePointAt(0)!) % 1000003
  return seed
}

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
  const isWoman = name.endsWith('-2')
  const longHair = `<path d="M36 62c0-38 88-38 88 0v50c-8 10-18 6-18-4V74H54v34c0 10-10 14-18 4z" fill="${hair}"/>`
  const fringe =
    seed % 2
      ? 'M46 66c4-30 64-34 68 0-20-2-40-8-46-18-4 10-12 16-22 18z'
      : 'M46 64c0-36 68-36 68 0-18-14-50-14-68 0z'
  const glasses =
    '<g fill="none" stroke="#4a4a55" stroke-width="2.5"><circle cx="67" cy="76" r="9"/><circle cx="93" cy="76" r="9"/><path d="M76 76h8"/></g>'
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

const SKIES = [
  ['#bfe0ff', '#eef7ff'],
  ['#ffd9b8', '#fff2e4'],
  ['#c9efe2', '#f1fbf7'],
]

function campus(name: string): string {
  const seed = seedOf(name)
  const [sky, horizon] = pick(SKIES, seed, 1)
  const windows = Array.from({ length: 24 }, (_, at) => {
    const [x, y] = [214 + (at % 8) * 42, 176 + Math.floor(at / 8) * 42]
    return `<rect x="${x}" y="${y}" width="24" height="24" rx="3" fill="#dcebff"/>`
  }).join('')
  const tree = (x: number, y: number, size: number) =>
    `<path d="M${x} ${y}v${size}" stroke="#8a6a4d" stroke-width="8"/><circle cx="${x}" cy="${y - size / 4}" r="${size * 0.6}" fill="#6cc08b"/>`
  return svg(
    750,
    400,
    `<defs><linearGradient id="s" x2="0" y2="1"><stop stop-color="${sky}"/><stop offset="1" stop-color="${horizon}"/></linearGradient></defs>` +
      `<rect width="750" height="400" fill="url(#s)"/><circle cx="${120 + (seed % 5) * 110}" cy="80" r="34" fill="#fff" opacity=".8"/>` +
      '<path d="M0 290c160-70 300-60 420-20s220 30 330-30v160H0z" fill="#a8dcb5"/>' +
      `<rect x="196" y="150" width="360" height="170" rx="6" fill="#fff"/><path d="M180 154l196-58 196 58z" fill="${pick(CLOTHES, seed, 3)}"/>` +
      `${windows}<rect x="352" y="270" width="48" height="50" fill="#8fb3ff"/><path d="M376 96V44" stroke="#9aa3b5" stroke-width="4"/>` +
      `<path d="M378 46h44l-10 12 10 12h-44z" fill="#e86a7a"/>${tree(110, 270, 56)}${tree(640, 262, 64)}${tree(690, 286, 44)}` +
      '<path d="M0 346c200-24 500-24 750 0v54H0z" fill="#7fc795"/>',
  )
}

/** A coloured tile with two rounded figures: groups, classes, departments, logos. */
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

/** The picture at an address, if the demo has one there. A video that was uploaded has a poster. */
export function drawPicture(address: string, hasVideo: (name: string) => boolean): string | undefined {
  const [, kind, name = ''] = /^\/uploads\/(avatar|image\/\w+|screenshot)\/([^/]+)\.\w+$/.exec(address) ?? []
  if (kind === 'avatar') return face(name)
  if (kind === 'image/campus') return campus(name)
  if (kind === 'screenshot') return hasVideo(name.replace(/-1$/, '')) ? POSTER : undefined
  return kind && /^image\/(logo|class|group|depart)$/.test(kind) ? tile(name) : undefined
}
