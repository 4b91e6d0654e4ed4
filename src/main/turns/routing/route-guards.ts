// Keeps work from agents that they couldn't do, since their folder is gone, can only be read, or hasn't been chosen, and from all agents
// what may come from a mail.

import type { Texts } from '../../../shared/interface-language.ts'
import { ownTake } from './pick-agent.ts'
import type { AgentsWork, Facts, Route } from './route.ts'
import { changesFiles } from './words/ask-words.ts'

/** A path in the user's words, such as "~/notes" or "src/app.ts". */
const PATH =
  /(?:^|[\s"'`(（“])(?:~\/|\/Users\/|\.\.?\/|[\w.-]{1,100}\/[\w./-]{0,200}\.[a-z0-9]{1,5}(?=$|[\s"')，,。）”]))/i

export const folderMissing = (workspace: string): Texts => ({
  en: `The folder of workspace "${workspace}" isn't there any more (moved or deleted?) — pick it again on the Workspaces page.`,
  zh: `工作区「${workspace}」的文件夹找不到了（移走或删掉了？）——到「工作区」页面重新选一下。`,
})

/** Returns the route, or that of the assistant's own answer if agents couldn't do the work in the chosen folder. */
export function guarded(
  route: Route,
  facts: Pick<Facts, 'say' | 'typed' | 'workspace' | 'missingWorkspace' | 'files'>,
): Route {
  const { who, note } = route
  const { missingWorkspace } = facts
  const isForAgents = who.kind !== 'assistant' && who.kind !== 'question'
  if (missingWorkspace !== null && (isForAgents || note)) {
    return ownAnswer(facts, withoutWorkspace(missingWorkspace))
  }
  const obstacle = isForAgents && folderObstacle(who, facts)
  return obstacle ? ownAnswer(facts, obstacle) : route
}

function withoutWorkspace(missing: string): Texts {
  if (!missing) {
    return {
      en: "The workspace for this was removed meanwhile — pick another with the folder button beside the attach button, then send this again. Here's my own take, without it:",
      zh: '这条选的工作区已经移除了——点输入框旁边的文件夹按钮另选一个，再发一次。这条我先不带工作区答：',
    }
  }
  const { en, zh } = folderMissing(missing)
  return { en: `${en} Here's my own take, without the workspace:`, zh: `${zh}这条我先不带工作区答：` }
}

/** Why agents couldn't change the files that they are to change; null if they can, or need not. */
export function folderObstacle(
  who: AgentsWork,
  { workspace, files, typed }: Pick<Facts, 'typed' | 'workspace' | 'files'>,
): Texts | null {
  // Who judges changes nothing, and a review has been checked already.
  if ((who.kind === 'agent' && who.judges) || (who.kind === 'team' && who.mode === 'review')) return null
  const tasks = who.kind === 'team' && who.mode === 'chain' ? who.steps.map(({ task }) => task) : [typed]
  if (!tasks.some(changesFiles)) return null
  if (workspace?.level === 'read') {
    return ownTake({
      en: `Workspace "${workspace.name}" is read-only right now, so teammates cannot change its files; set it to "can edit files" on the Workspaces page and try again.`,
      zh: `工作区「${workspace.name}」现在是只读的，队友改不了里面的文件；到「工作区」页面把它改成「可改文件」再试。`,
    })
  }
  if (workspace || files.length > 0 || !PATH.test(typed)) return null
  return ownTake({
    en: 'To change files, a teammate needs a workspace: pick one with the folder button beside the attach button (or add one), then send this again.',
    zh: '这条要改文件，队友得先有个工作区：点输入框旁边的文件夹按钮选一个（或新建），再发一次。',
  })
}

/** For a message that may repeat the user's mail: the assistant answers it, and leaves it to nobody. */
export function withoutAgents(route: Route, facts: Pick<Facts, 'say'>): Route {
  const { kind } = route.who
  if (kind === 'question') return route
  if (kind === 'assistant') return { ...route, chips: [], mayDelegate: null }
  return ownAnswer(
    facts,
    ownTake({
      en: "This suggestion may repeat your mail, which coding agents don't get to read; ask them in your own words if you want them to do it.",
      zh: '这条建议可能引用了你的邮件，不能交给 agent；想让它们做，就用你自己的话说一遍。',
    }),
  )
}

const ownAnswer = ({ say }: Pick<Facts, 'say'>, note: Texts): Route => ({
  who: { kind: 'assistant' },
  note: say(note),
  chips: [],
  mayDelegate: null,
})
