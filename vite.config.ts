import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: 'renderer',
  // The page is loaded from a file as well as from the browser desk, so its addresses are relative.
  base: './',
  plugins: [react(), tailwindcss()],
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    target: 'es2024',
    modulePreload: { polyfill: false },
  },
})
