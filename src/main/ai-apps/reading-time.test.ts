/*
 * Feeds difficult texts to the functions that read and edit JSON and TOML settings, through
 * testReadingTime. Edits may refuse a text, while the readers have to return for each one.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { addJsonEntry, removeJsonEntry } from './settings-files/json-settings.ts'
import { readLeniently } from './settings-files/own-entry.ts'
import { readTomlEntry } from './settings-files/own-toml-lines.ts'
import { SettingsRefused } from './settings-files/rewrite-file.ts'
import { addTomlEntry, removeTomlEntry } from './settings-files/toml-settings.ts'

/** Runs changes of a settings file. One that can't be changed with certainty is refused, which is fine here. */
function unlessRefused(...changes: (() => string)[]): void {
  // Each change has its own try, so one refusal doesn't skip the rest.
  for (const change of changes) {
    try {
      change()
    } catch (error) {
      // Very deep nesting can exhaust the stack, which is a RangeError.
      if (!(error instanceof SettingsRefused || error instanceof RangeError)) throw error
    }
  }
}

testReadingTime({
  'the settings of another application': (text) => {
    // The text appears escaped, raw in a comment, and as white space of equal length that keeps
    // its line breaks.
    const json = `{"a": ${JSON.stringify(text)}, /*${text}*/ "mcpServers": {"ombrel": 1${text.replace(/\S/g, ' ')}} }`
    unlessRefused(
      () => addJsonEntry(text, 'mcpServers'),
      () => addJsonEntry(json, 'mcpServers'),
      () => removeJsonEntry(json, 'mcpServers'),
      () => addTomlEntry(text),
      () => removeTomlEntry(`[mcp_servers.ombrel]\nargs = ${text}\n${text}`),
    )
    return [
      readLeniently(text),
      readTomlEntry(`[mcp_servers]\nombrel = { ${text}`),
      readTomlEntry(`[mcp_servers.ombrel]\ncommand = ${text}\nargs = ${text}`),
      readTomlEntry(`mcp_servers = { ${text}`),
    ]
  },
})
