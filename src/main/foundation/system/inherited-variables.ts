/**
 * Variables that are meant for Ombrel alone, such as the keys of the user's models and tools, and those that change how a program runs
 * on Node or Electron.
 */
const NOT_INHERITED = /^(?:OMBREL_|ELECTRON_|NODE_OPTIONS$|NODE$|INIT_CWD$|npm_|VITE_|VITEST)/

/** Returns the environment for programs of others, which may run code of others again. */
export function inheritedVariables(): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !NOT_INHERITED.test(name)))
}
