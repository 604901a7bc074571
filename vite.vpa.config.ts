import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { defineConfig } from 'vite'
import { iconsPlugin } from './packages/web/base/icons/plugin.ts'
import { vuePlugin } from './packages/web/base/vuePlugin.ts'

const pages = join(import.meta.dirname, 'app/renderer/vpa')

const documents = readdirSync(pages).filter(name => name.endsWith('.html'))

/** "20251216.142908" */
const time = new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '.')

/** "1a2b3c4d@main"; nothing where the sources came without their history. */
function revision() {
  const git = (...args: string[]) => execFileSync('git', args, { encoding: 'utf8', stdio: 'pipe' }).trim()
  try {
    return `${git('rev-parse', '--short=8', 'HEAD')}@${git('branch', '--show-current')}`
  } catch {
    return ''
  }
}

/** The assistant's pages. Their addresses are relative, so the same files run from the installation and from a package. */
export default defineConfig({
  root: pages,
  base: './',
  plugins: [vuePlugin(), iconsPlugin()],
  define: {
    __BUILD_INFO__: JSON.stringify({ time, target: 'Korvane', hash: revision() }),
  },
  build: {
    emptyOutDir: true,
    target: 'esnext',
    rollupOptions: {
      input: {
        ...Object.fromEntries(documents.map(name => [name.replace('.html', ''), join(pages, name)])),
        graph: join(pages, 'graph/index.ts'),
      },
      // Pages of the service import the graph by this name.
      preserveEntrySignatures: 'exports-only',
      output: { entryFileNames: ({ name }) => `assets/${name}${name === 'graph' ? '' : '-[hash]'}.js` },
    },
  },
})
