// Does a task in a folder by rules, and really changes its files. Each rule looks for the words with which people ask for one
// thing, in English or Chinese.

import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  existsSync,
  lstatSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { AGENT_PROFILES } from '../../src/shared/agent-profiles.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../src/shared/interface-language.ts'
import { type AgentProgram, told } from './told.ts'

/** One call of a tool. */
export interface Step {
  tool: 'read' | 'write' | 'edit' | 'command'
  /** The path of the file, or the command. */
  on: string
  output?: string
  exitCode?: number
}

export interface Job {
  program: AgentProgram
  task: string
  folder: string
  mayRead: boolean
  mayEdit: boolean
  mayRun: boolean
  onStep: (step: Step) => void
  /** For programs that also print what the agent says before it begins. */
  onWords?: (words: string) => void
}

/** Ends the work in its middle. */
export class OutOfQuota extends Error {}

const realName = (program: AgentProgram) =>
  Object.values(AGENT_PROFILES).find(({ command }) => command === program)!.name

const MOST_FILES = 500
const LONGEST_FILE = 200_000
/** Pauses between the steps, so that the user can watch them. */
const STEP_MS = Number(process.env.STAND_IN_STEP_MS ?? 700)

const FILE = String.raw`[“"'\`]?([\w一-鿿./-]+\.\w+)[”"'\`]?`
const DELETE = new RegExp(String.raw`(?:delete|remove|删除|删掉)\s*(?:the file\s+)?${FILE}`, 'i')
const RENAME = new RegExp(String.raw`(?:rename|move|把)\s*${FILE}\s*(?:to|改名为|改成|移到)\s*${FILE}`, 'i')
const REPLACE =
  /(?:replace|change|[把将])[^“"'「]*[“"'「](.+?)[”"'」].{0,20}?(?:with|to|by|替?换[成为]|改[成为])\s*[“"'「](.+?)[”"'」]/i
const WRITE = new RegExp(`(?:write|create|add|update|fix|edit|写|新建|创建|更新|修改|修复).*?${FILE}`, 'i')
const CHANGE = /\b(?:write|create|add|update|fix|edit|improve|tidy)\b|写|新建|创建|更新|修改|修复|整理/i
const TESTS = /\btests?\b|测试/i

/** What an agent is to reply if it can't do the task. */
const WAY_OUT = /^NOTE: .*reply with exactly ([A-Z ]+) and nothing else/m

/** Returns the answer to the task. */
export async function work(job: Job): Promise<string> {
  const { fault, script, answer } = told(job.program)
  const task = ownWords(job.task)
  const language: InterfaceLanguage = /[一-鿿]/.test(task) ? 'zh' : 'en'
  if (fault === 'refuses') return textIn(language, { en: 'I can’t help with that.', zh: '这个我帮不上忙。' })
  const take = async (step: Step) => {
    await wait(STEP_MS)
    job.onStep(step)
  }

  job.onWords?.(textIn(language, { en: 'I’ll have a look first.', zh: '我先看一看。' }))
  const files = job.mayRead ? filesIn(job.folder) : []
  const first = files.find((name) => /readme/i.test(name)) ?? files[0]
  if (first) await take({ tool: 'read', on: join(job.folder, first) })
  const changes =
    script === undefined ? await change(job, task, files, take) : await runScript(job, script, take)
  if (fault === 'runs out') throw new OutOfQuota()
  if (answer !== undefined) return answer
  const [, wayOut] = WAY_OUT.exec(task) ?? []
  if (wayOut && !job.mayRead) return wayOut
  return `${tellWork(job, task, files, changes, language)}\n\n${textIn(language, whoWorks(job.program))}`
}

/** Nobody should take this for the real program. */
function whoWorks(program: AgentProgram): Texts {
  const name = realName(program)
  return {
    en: `(I am only a stand-in for ${name}, and work by simple rules. Install ${name} and restart Ombrel to use the real one.)`,
    zh: `（我只是 ${name} 的替身，按简单的规则干活。装好 ${name} 再重启 Ombrel，用的就是真的。）`,
  }
}

function tellWork(
  job: Job,
  task: string,
  files: string[],
  changes: Texts[],
  language: InterfaceLanguage,
): string {
  if (changes.length > 0) return changes.map((done) => textIn(language, done)).join(' ')
  if (!job.mayRead) {
    return textIn(language, {
      en: 'I only work with the files of a folder, and have none here. I can’t search the web or answer questions.',
      zh: '我只会处理文件夹里的文件，而这里没有文件夹。我不会上网查，也不会回答问题。',
    })
  }
  const looked = {
    en: `I found ${files.length === 1 ? 'one file' : `${files.length} files`} here.`,
    zh: `这里有 ${files.length} 个文件。`,
  }
  return `${textIn(language, looked)}${textIn(language, whyNothing(job, task))}`
}

/** Says why nothing was done, so that nobody takes the task for finished. */
function whyNothing({ mayEdit, mayRun }: Job, task: string): Texts {
  if (TESTS.test(task)) {
    return mayRun
      ? { en: ' There is no package.json, so I ran no tests.', zh: '没有 package.json，所以没有跑测试。' }
      : { en: ' I may not run programs, so I ran no tests.', zh: '我不能运行程序，所以没有跑测试。' }
  }
  if (!mayEdit && [CHANGE, REPLACE, RENAME, DELETE].some((words) => words.test(task)))
    return { en: ' I may not change them, so I only had a look.', zh: '我不能改动它们，所以只看了看。' }
  return {
    en: ' I didn’t understand what else to do, and changed nothing.',
    zh: '别的我没看懂，什么都没有改。',
  }
}

/**
 * Ombrel sends the task together with instructions. The user's own words are at the end, and what others have written has a ">" in
 * front of each line.
 */
function ownWords(prompt: string): string {
  return prompt
    .split(/^\[Task\]\n/m)
    .at(-1)!
    .replace(/^>.*$/gm, '')
}

/** Returns null for a path that leads out of the folder, directly or through a link. */
function insideOf(folder: string, path: string): string | null {
  const isLink = lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()
  const parent = dirname(path)
  if (!existsSync(isLink ? path : parent)) return null
  const real = isLink ? realpathSync(path) : join(realpathSync(parent), basename(path))
  return relative(realpathSync(folder), real).startsWith('..') ? null : path
}

type Take = (step: Step) => Promise<void>

async function runScript({ folder }: Job, script: string, take: Take): Promise<Texts[]> {
  await take({ tool: 'command', on: script, ...run(script, folder) })
  return []
}

/** Carries out what the task asks for, as far as the agent may. Returns what was done. */
async function change(job: Job, task: string, files: string[], take: Take): Promise<Texts[]> {
  if (job.mayRun && TESTS.test(task) && files.includes('package.json')) {
    const { output, exitCode } = run('npm test', job.folder)
    await take({ tool: 'command', on: 'npm test', output, exitCode })
    if (exitCode === 0) return [{ en: 'The tests pass.', zh: '测试全部通过。' }]
    const reason = output.trim().split('\n').at(-1)
    return [{ en: `The tests fail: ${reason}`, zh: `测试没有通过：${reason}` }]
  }
  if (!job.mayEdit) return []
  const inside = (name: string) => insideOf(job.folder, resolve(job.folder, name))

  const [, from, to] = RENAME.exec(task) ?? []
  const [source, target] = [from && inside(from), to && inside(to)]
  if (source && target && existsSync(source) && existsSync(dirname(target))) {
    renameSync(source, target)
    await take({ tool: 'command', on: `mv ${from} ${to}`, output: '', exitCode: 0 })
    return [{ en: `I renamed ${from} to ${to}.`, zh: `我把 ${from} 改名为 ${to}。` }]
  }
  const [, unwanted] = DELETE.exec(task) ?? []
  const doomed = unwanted && inside(unwanted)
  if (doomed && existsSync(doomed)) {
    rmSync(doomed)
    await take({ tool: 'command', on: `rm ${unwanted}`, output: '', exitCode: 0 })
    return [{ en: `I deleted ${unwanted}.`, zh: `我删除了 ${unwanted}。` }]
  }
  const [, old, fresh] = REPLACE.exec(task) ?? []
  if (old && fresh) {
    const named = files.filter((name) => task.includes(name))
    return replaceIn(job.folder, named.length > 0 ? named : files, old, fresh, take)
  }

  if (!CHANGE.test(task)) return []
  const name = WRITE.exec(task)?.[1] ?? 'NOTES.md'
  const path = inside(name)
  if (!path || !existsSync(dirname(path))) return []
  const isNew = !existsSync(path)
  const author = `the stand-in for ${realName(job.program)}`
  if (isNew) writeFileSync(path, `# ${task.split('\n')[0]!.slice(0, 80)}\n\nWritten by ${author}.\n`)
  else appendFileSync(path, `\nChanged by ${author}: ${task.split('\n')[0]!.slice(0, 80)}\n`)
  await take({ tool: isNew ? 'write' : 'edit', on: path })
  return [{ en: `I ${isNew ? 'wrote' : 'changed'} ${name}.`, zh: `我${isNew ? '写了' : '改了'} ${name}。` }]
}

async function replaceIn(
  folder: string,
  files: string[],
  old: string,
  fresh: string,
  take: Take,
): Promise<Texts[]> {
  const changed: string[] = []
  for (const name of files) {
    const path = join(folder, name)
    // Each byte becomes one character, so that everything else in the file stays as it is.
    const text = readFileSync(path, 'latin1')
    const [bytes, freshBytes] = [old, fresh].map((words) => Buffer.from(words).toString('latin1'))
    if (text.length > LONGEST_FILE || !text.includes(bytes!)) continue
    writeFileSync(
      path,
      text.replaceAll(bytes!, () => freshBytes!),
      'latin1',
    )
    changed.push(name)
    await take({ tool: 'edit', on: path })
  }
  const names = changed.join(', ')
  if (names) return [{ en: `I changed ${names}.`, zh: `我改了 ${names}。` }]
  return [{ en: `I found “${old}” nowhere, and changed nothing.`, zh: `没有找到「${old}」，什么都没有改。` }]
}

function run(command: string, cwd: string): { output: string; exitCode: number } {
  try {
    const output = execFileSync('/bin/sh', ['-c', `${command} 2>&1`], { cwd, encoding: 'utf8' })
    return { output, exitCode: 0 }
  } catch (error) {
    const { stdout, status } = error as { stdout?: string; status?: number }
    return { output: stdout ?? '', exitCode: status ?? 1 }
  }
}

function filesIn(folder: string): string[] {
  const found: string[] = []
  const folders = [folder]
  while (folders.length > 0 && found.length < MOST_FILES) {
    const here = folders.shift()!
    for (const entry of readdirSync(here, { withFileTypes: true })) {
      if (entry.name.startsWith('.') || entry.name === 'node_modules') continue
      if (entry.isDirectory()) folders.push(join(here, entry.name))
      if (entry.isFile()) found.push(relative(folder, join(here, entry.name)))
    }
  }
  return found.sort()
}
