// Makes the native project of a platform and an edition: `npm run shell -- android Dorrimel`.
import { ensurePackages, stop } from './packages.mjs'

ensurePackages()
const { build, loadEnv, runnerImport } = await import('vite')
const { checkSettings } = await import('./settings.mjs')
checkSettings('production')
const { module: shells } = await runnerImport('./scripts/shell/index.ts', {
  configFile: false,
  logLevel: 'error',
})

try {
  const shell = shells.planShell(process.argv.slice(2), loadEnv('production', '.'))
  Object.assign(process.env, shell.settings, { NODE_ENV: 'production' })
  console.log(`Building ${shell.name} ${shell.version} (${shell.appId}) …`)
  await build({ logLevel: 'warn', build: { outDir: `${shell.folder}/www` } })
  console.log(`\n${shells.makeProject(shell)}`)
} catch (error) {
  stop(error.message)
}
