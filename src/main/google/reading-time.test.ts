/*
 * Runs the texts of testReadingTime through the failure classifier and the log filter, alone and
 * inside typical surroundings.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { classifyFailure, forLog } from './gws-failures.ts'

testReadingTime({
  'what the Google tool prints': (text) => [
    classifyFailure({ code: 1, stdout: text, stderr: `is disabled https://${text}` }),
    forLog(text),
    forLog(`token ${text}`),
  ],
})
