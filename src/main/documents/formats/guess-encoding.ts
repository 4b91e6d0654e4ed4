// Guesses the encoding of a text from an older program. The guess is made by a WebAssembly program, `chardetng`.

import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

/** The functions of the program. Texts are passed as their address in its memory (`at`) and their length. */
interface Detector {
  memory: { buffer: ArrayBuffer }
  encodingdetector_new(): number
  encodingdetector_feed(detector: number, at: number, length: number, isLast: number): number
  encodingdetector_guess(
    answer: number,
    detector: number,
    at: number,
    length: number,
    mayBeUtf8: number,
  ): void
  __wbg_encodingdetector_free(detector: number): void
  __wbindgen_add_to_stack_pointer(bytes: number): number
  __wbindgen_malloc(length: number): number
}

/** The part of `WebAssembly` that is used here. Node has it, but its types don't. */
interface Runtime {
  Module: new (program: Uint8Array) => object
  Instance: new (program: object, imports: object) => { exports: unknown }
}

let loaded: Detector | null = null

function detector(): Detector {
  if (loaded) return loaded
  const { Module, Instance } = (globalThis as unknown as { WebAssembly: Runtime }).WebAssembly
  const imports = { './chardetng_wasm_bg.js': { __wbindgen_throw } }
  loaded = new Instance(new Module(readFileSync(programPath())), imports).exports as Detector
  return loaded
}

function __wbindgen_throw(): never {
  throw new Error('its letters can’t be made out')
}

/** In a build, the program is beside the script. */
function programPath(): string {
  const name = 'chardetng_wasm_bg.wasm'
  const built = join(import.meta.dirname, name)
  return existsSync(built) ? built : createRequire(import.meta.url).resolve(`chardetng-wasm/dist/${name}`)
}

/**
 * Returns the name of the encoding. `region` is the likely origin of the text, as at the end of a web address: "jp".
 */
export function guessEncoding(bytes: Uint8Array, region = 'com'): string {
  const program = detector()
  const store = (stored: Uint8Array) => {
    const at = program.__wbindgen_malloc(stored.length)
    new Uint8Array(program.memory.buffer, at, stored.length).set(stored)
    return at
  }
  const guesser = program.encodingdetector_new()
  program.encodingdetector_feed(guesser, store(bytes), bytes.length, 1)
  const answer = program.__wbindgen_add_to_stack_pointer(-16)
  program.encodingdetector_guess(answer, guesser, store(Buffer.from(region)), region.length, 0)
  const [at = 0, length = 0] = new Int32Array(program.memory.buffer, answer, 2)
  const encoding = Buffer.from(program.memory.buffer, at, length).toString()
  program.__wbindgen_add_to_stack_pointer(16)
  program.__wbg_encodingdetector_free(guesser)
  return encoding
}
