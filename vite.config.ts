import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { fileOf, mainWindowAhead } from './scripts/split-pages.ts'
import { noOldBrowsers, windowStyles } from './scripts/window-styles.ts'

export default defineConfig({
  root: 'renderer',
  // The page is loaded from a file as well as from the browser desk, so its addresses are relative.
  base: './',
  resolve: {
    alias: [
      {
        find: /^\.\.\/createLucideIcon\.mjs$/,
        replacement: join(import.meta.dirname, 'renderer/ui/draw-icon.ts'),
      },
    ],
  },
  plugins: [react(), windowStyles, tailwindcss(), noOldBrowsers, mainWindowAhead],
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    target: 'es2024',
    modulePreload: {
      polyfill: false,
      // A screen's code is fetched before it is needed; naming all of its files as well would take longer than they do.
      resolveDependencies: (_, files, { hostType }) =>
        hostType === 'html' ? files : files.filter((file) => file.endsWith('.css')),
    },
    rolldownOptions: {
      output: { codeSplitting: { groups: [{ name: fileOf, includeDependenciesRecursively: false }] } },
    },
  },
})
