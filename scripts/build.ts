// Bundles the core, the pages and the desktops into dist/. Nothing is built again while its sources stay the same.

import { cpSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build as bundle, type InlineConfig } from 'vite'

const root = join(import.meta.dirname, '..')
const output = join(root, 'dist')
/** A build that fails leaves the last good one in its place, and a running Ombrel with its files. */
const unfinished = join(root, `dist-${process.pid}`)
const STAMP = '.built'
const SOURCES = [
  'src',
  'bridge',
  'renderer',
  'vite.config.ts',
  'package-lock.json',
  'scripts/build.ts',
  'scripts/page-files.ts',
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
      deskPage('main'),
      deskPage('frame'),
      ...electron(),
    ])
    writeFileSync(join(unfinished, STAMP), state)
    rmSync(output, { recursive: true, force: true })
    renameSync(unfinished, output)
  } finally {
    rmSync(unfinished, { recursive: true, force: true })
  }
}

function pages(): Promise<unknown> {
  return bundle({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    build: { outDir: join(unfinished, 'page') },
  })
}

/**
 * One file with everything in it starts faster than a hundred modules, and with `require` it starts twice as fast as
 * with `import`: Node prepares everything that an imported module of its own offers, down to an HTTP client.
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

/** A thread of the core, as a script in the same folder as its source. */
function thread(folder: string, name: string): Promise<unknown> {
  return script({
    ssr: { noExternal: true },
    build: {
      ssr: `src/main/${folder}/${name}.ts`,
      target: 'node24',
      outDir: join(unfinished, folder),
      rolldownOptions: {
        output: { format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name].cjs' },
      },
    },
  })
}

/** The thread that runs language models, and beside it the program that it runs them with. */
async function embeddingThread(): Promise<void> {
  await thread('search/meaning', 'embedding-thread')
  const runtime = 'ort-wasm-simd-threaded.wasm'
  cpSync(
    join(root, 'node_modules', 'onnxruntime-web', 'dist', runtime),
    join(unfinished, 'search', 'meaning', runtime),
  )
}

/** The thread that reads documents, and beside it what it needs for the letters of Chinese PDFs and of older texts. */
async function readingThread(): Promise<void> {
  await thread('documents', 'reading-thread')
  const tables = fileURLToPath(import.meta.resolve('pdfjs-dist/cmaps'))
  cpSync(tables, join(unfinished, 'documents', 'cmaps'), { recursive: true })
  const detector = fileURLToPath(import.meta.resolve('chardetng-wasm/dist/chardetng_wasm_bg.wasm'))
  cpSync(detector, join(unfinished, 'documents', basename(detector)))
}

/** Scripts that run before the modules of a page. */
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

/** The names and times of all sources: any change of them makes a new build. */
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
