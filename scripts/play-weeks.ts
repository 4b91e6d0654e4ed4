// `npm run play-weeks` plays six weeks of several working lives with a clock that runs fast. It tells what Ombrel has said unasked in
// each, when and why, and what was missed. `npm run play-weeks -- 3` plays three weeks, and `npm run play-weeks -- 3 17` has other
// weeks at the office.

import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { makeOwnFolder } from '../src/testing/own-folder.ts'

const USUAL_WEEKS = 6
const TESTS = ['weeks', 'lives'].map((name) => `src/main/heartbeat/${name}.test.ts`)

const [, , wanted, seed = '1'] = process.argv
const weeks = Number(wanted) || USUAL_WEEKS
const stories = makeOwnFolder('weeks')
const { status } = spawnSync('vitest', ['run', '--silent', '--project', 'unit', ...TESTS], {
  stdio: 'inherit',
  env: { ...process.env, PLAYED_WEEKS: String(weeks), PLAYED_SEED: seed, PLAYED_WEEKS_STORIES: stories },
})
for (const story of readdirSync(stories).sort()) console.log(readFileSync(join(stories, story), 'utf8'))
process.exit(status ?? 1)
