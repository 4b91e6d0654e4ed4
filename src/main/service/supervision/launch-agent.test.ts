/*
 * Checks that a home folder with XML characters is escaped inside the property list but kept as it
 * is in the file's path.
 */
import { homedir } from 'node:os'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { describeAgent } from './launch-agent.ts'

useFreshHome()

test('paths can not break out of the property list', () => {
  // On macOS and Linux homedir() follows HOME, so this name reaches the program path and the HOME
  // entry alike.
  process.env.HOME = '/Users/R&D <lab>'
  const { file, text } = describeAgent({
    label: 'app.test',
    programArguments: [`${homedir()}/service`, '--daemon'],
    throttleSeconds: 60,
    logName: 'test.log',
  })
  expect(file).toBe('/Users/R&D <lab>/Library/LaunchAgents/app.test.plist')
  expect(text).toContain('<string>/Users/R&amp;D &lt;lab&gt;/service</string><string>--daemon</string>')
  expect(text).not.toMatch(/R&D|<lab>/)
})
