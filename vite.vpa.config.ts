import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { iconsPlugin } from './packages/web/base/icons/plugin.ts'

const pages = join(import.meta.dirname, 'app/renderer/vpa')

const documents = readdirSync(pages).filter(name => name.endsWith('.html'))

/** The assistant's pages. Their addresses are relative, so the same files run from the installation and from a package. */
export default defineConfig({
  root: pages,
  base: './',
  plugins: [vue(), iconsPlugin()],
  define: {
    __BUILD_INFO__: JSON.stringify({ time: new Date().toISOString().slice(0, 16), target: 'Korvane' }),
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
