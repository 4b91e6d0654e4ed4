// `npm run play-weeks` plays six weeks of a working life with a clock that runs fast, and tells what Ombrel has said unasked, when
// and why. `npm run play-weeks -- 3` plays three weeks, and `npm run play-weeks -- 3 17` plays three others.

import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { makeOwnFolder } from '../src/testing/own-folder.ts'

const USUAL_WEEKS = 6

const [, , wanted, seed = '1'] = process.argv
const weeks = Number(wanted) || USUAL_WEEKS
const story = join(makeOwnFolder('weeks'), 'story.txt')
const { status } = spawnSync(
  'vitest',
  ['run', '--silent', '--project', 'unit', 'src/main/heartbeat/weeks.test.ts'],
  {
    stdio: 'inherit',
    env: { ...process.env, PLAYED_WEEKS: String(weeks), PLAYED_SEED: seed, PLAYED_WEEKS_STORY: story },
  },
)
if (existsSync(story)) console.log(readFileSync(story, 'utf8'))
process.exit(status ?? 1)
