import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { defineConfig } from 'vite'
import { iconsPlugin } from './packages/web/base/icons/plugin.ts'
import { vuePlugin } from './packages/web/base/vuePlugin.ts'

const root = import.meta.dirname
const pages = join(root, 'app/renderer')

/** Served while developing, left out of the build. */
const developmentPages = ['kit.html']

/** Every HTML file of app/renderer is a page of the client. */
const documents = readdirSync(pages)
  .filter(name => name.endsWith('.html') && !developmentPages.includes(name))
  .map(name => join(pages, name))

export default defineConfig({
  root: pages,
  plugins: [vuePlugin(), iconsPlugin()],
  build: {
    emptyOutDir: true,
    target: 'esnext',
    chunkSizeWarningLimit: 4000,
    rollupOptions: {
      input: documents,
      // The browser reads several files at a time: apart, these do not keep the main page from its first picture.
      output: {
        codeSplitting: {
          groups: [
            { name: 'vue', test: /node_modules\/(@vue|vue|vue-router|pinia)\// },
            { name: 'messages', test: /packages\/im\/(client|database)\// },
            { name: 'cache', test: /packages\/im\/cache\// },
          ],
        },
      },
    },
  },
  server: { fs: { allow: [root] } },
})
