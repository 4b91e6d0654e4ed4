// Builds the core, the pages and the desktops into dist/. If no source has changed since the last build, nothing is done.

import {
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build as bundle, type InlineConfig } from 'vite'

const root = join(import.meta.dirname, '..')
const output = join(root, 'dist')
/** A new build gets its own folder first, so that the last one stays if this one fails, and as long as it isn't finished. */
const unfinished = join(root, `dist-${process.pid}`)
const STAMP = '.built'
const KEPT_MS = 3 * 24 * 60 * 60_000
const SOURCES = [
  'src',
  'bridge',
  'renderer',
  'vite.config.ts',
  'package-lock.json',
  'scripts/build.ts',
  'scripts/split-pages.ts',
  'scripts/window-styles.ts',
]

export async function build(): Promise<void> {
  const state = sourceState()
  if (readStamp() === state) return
  try {
    await Promise.all([
      pages(),
      core('src/desk.ts', 'core'),
      embeddingThread(),
      readingThread(),
      thread('search/word-index', 'index-thread'),
      thread('search/meaning', 'vector-thread'),
      thread('workspaces/folder-thread', 'folder-thread'),
      thread('ai-apps/settings-files', 'settings-thread'),
      deskPage('main'),
      deskPage('frame'),
      ...electron(),
    ])
    keepCodeOfOpenPages()
    writeFileSync(join(unfinished, STAMP), state)
    rmSync(output, { recursive: true, force: true })
    renameSync(unfinished, output)
  } finally {
    rmSync(unfinished, { recursive: true, force: true })
  }
}

/** Ombrel may be open, and fetches the code of a screen only when that is first shown. So the code of the last days' builds stays. */
function keepCodeOfOpenPages(): void {
  const last = join(output, 'page', 'assets')
  if (!existsSync(last)) return
  cpSync(last, join(unfinished, 'page', 'assets'), {
    recursive: true,
    // Each name has a hash of the content, so a file that is there already is the same.
    force: false,
    preserveTimestamps: true,
    filter: (path) => path === last || Date.now() - statSync(path).mtimeMs < KEPT_MS,
  })
}

function pages(): Promise<unknown> {
  return bundle({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    build: { outDir: join(unfinished, 'page') },
  })
}

/**
 * Builds the core into a single file, which starts faster than a hundred modules. The file uses `require`, which makes the start
 * twice as fast as `import`: for imports, Node prepares every export of its own modules, including an HTTP client.
 */
function core(entry: string, folder: string, external: string[] = []): Promise<unknown> {
  return script({
    ssr: { noExternal: true, external },
    build: {
      ssr: entry,
      target: 'node24',
      outDir: join(unfinished, folder),
      rolldownOptions: {
        output: { format: 'cjs', entryFileNames: 'ombrel.cjs', chunkFileNames: '[name].cjs' },
      },
    },
  })
}

/** Builds the script of a thread of the core. Its folder has the same path as that of its source. */
function thread(folder: string, name: string): Promise<unknown> {
  return script({
    ssr: { noExternal: true },
    build: {
      ssr: `src/main/${folder}/${name}.ts`,
      target: 'node24',
      outDir: join(unfinished, folder),
      // Two threads may share a folder, and are built at the same time.
      emptyOutDir: false,
      rolldownOptions: {
        output: { format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name].cjs' },
      },
    },
  })
}

/** Builds the thread that runs the model for the search by meaning, and copies the WebAssembly program that it needs. */
async function embeddingThread(): Promise<void> {
  await thread('search/meaning', 'embedding-thread')
  const runtime = 'ort-wasm-simd-threaded.wasm'
  cpSync(
    join(root, 'node_modules', 'onnxruntime-web', 'dist', runtime),
    join(unfinished, 'search', 'meaning', runtime),
  )
}

/** Builds the thread that reads documents, and copies the tables that it needs for Chinese PDFs and for old text encodings. */
async function readingThread(): Promise<void> {
  await thread('documents', 'reading-thread')
  const tables = fileURLToPath(import.meta.resolve('pdfjs-dist/cmaps'))
  cpSync(tables, join(unfinished, 'documents', 'cmaps'), { recursive: true })
  const detector = fileURLToPath(import.meta.resolve('chardetng-wasm/dist/chardetng_wasm_bg.wasm'))
  cpSync(detector, join(unfinished, 'documents', basename(detector)))
}

/** Builds a script for the desk: that of its own page, or the one that runs in each window's frame. */
function deskPage(name: string): Promise<unknown> {
  return script({
    build: {
      target: 'es2022',
      outDir: join(unfinished, 'desk'),
      emptyOutDir: false,
      lib: {
        entry: `src/platform/desk/page/${name}.ts`,
        formats: ['iife'],
        name: 'desk',
        fileName: () => `${name}.js`,
      },
    },
  })
}

function electron(): Promise<unknown>[] {
  const preload = (name: string) =>
    script({
      build: {
        target: 'es2022',
        outDir: join(unfinished, 'electron'),
        emptyOutDir: false,
        lib: { entry: `src/platform/electron/${name}.ts`, formats: ['cjs'], fileName: () => `${name}.cjs` },
        rolldownOptions: { external: ['electron'] },
      },
    })
  return [
    core('src/electron.ts', 'electron-core', ['electron']),
    preload('preload'),
    preload('catcher-preload'),
  ]
}

function script(config: InlineConfig): Promise<unknown> {
  return bundle({ root, configFile: false, logLevel: 'error', publicDir: false, ...config })
}

/** The names and times of all source files. A new build is made when any of them changes. */
function sourceState(): string {
  const files = SOURCES.flatMap((source) => {
    const path = join(root, source)
    if (!statSync(path).isDirectory()) return [path]
    return readdirSync(path, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.includes('.test.'))
      .map((entry) => join(entry.parentPath, entry.name))
  })
  return files.map((file) => `${file} ${statSync(file).mtimeMs}`).join('\n')
}

function readStamp(): string | null {
  try {
    return readFileSync(join(output, STAMP), 'utf8')
  } catch {
    return null
  }
}

if (import.meta.main) await build()
