/*
 * Holds the words of a run's card in both languages and turns lists of files into text of limited
 * length. The components take the entry for their language and look up the rest by values of the
 * run, such as its state, the role of its agent or the kind of a change. The toasts of
 * `changeFolder` come from the same table, under the name of the action. Questions and failed
 * adoptions name files through `namedFiles`, the card itself through `changedPaths`.
 */
import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import { counted } from '../../../src/shared/counts.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { SHOW_FOLDER } from '../../ui/machine.ts'

/**
 * Callers use either language in the same way, so both need the same keys, and functions with the
 * same parameters. The empty text for the role `step` is deliberate in effect: the heading draws
 * no chip for it.
 */
export const RUN_TEXTS = {
  en: {
    states: { running: 'working', done: 'done', cancelled: 'cancelled', failed: 'did not finish' },
    roles: { writer: 'writes', reviewer: 'reviews', fixer: 'fixes', candidate: 'candidate', step: '' },
    inCopy: 'in a copy',
    copyKept: 'Copies are kept for two days; adopt to bring it into the workspace',
    copyGone: 'copy cleaned up',
    adopted: 'adopted',
    // Follows a dot in the heading, hence the lower case.
    inFolder: (name: string) => `in ${name}`,
    showResult: 'Show result',
    hideResult: 'Hide result',
    cut: 'Long — only the first part was kept',
    stop: 'Stop',
    tryAgain: 'Try again',
    startedAgain: 'Running once now — the result lands in the chat',
    // Takes the display name of the agent, not its id.
    handTo: (name: string) => `Hand to ${name}`,
    earlierSteps: (count: number) => counted(count, 'earlier step'),
    // If the list was cut, the count is only a lower bound: 200 entries become "Changed 200+
    // files".
    changed: (count: number, isCut: boolean) =>
      isCut ? `Changed ${count}+ files` : `Changed ${counted(count, 'file')}`,
    kinds: { added: ' (new)', deleted: ' (deleted)', modified: '' },
    noChanges: 'No files changed',
    viewChanges: 'View changes',
    showFolder: SHOW_FOLDER.en,
    showLog: 'Show log file',
    undone: 'Undone',
    noUndo: "Can't be undone",
    undoRound: 'Undo the whole round',
    actions: {
      undo: {
        label: 'Undo these changes',
        running: 'Undoing…',
        // The files arrive as one text that `namedFiles` has already shortened, here and in the
        // other questions.
        asks: (files: string) =>
          `These files changed after the run: ${files}. Undo would take those changes back too.`,
        anyway: 'Undo anyway',
        keep: 'Keep them',
        // Has no full stop, because `someFailed` may be appended to it.
        done: (count: number) => `Put back ${counted(count, 'file')}`,
        failed: "Couldn't undo that",
      },
      redo: {
        label: 'Bring the changes back',
        running: 'Bringing back…',
        asks: (files: string) =>
          `These files changed after the undo: ${files}. Bringing the changes back would overwrite your version.`,
        anyway: 'Bring back anyway',
        keep: 'Keep mine',
        done: (count: number) => `Brought back the changes to ${counted(count, 'file')}`,
        failed: "Couldn't bring the changes back",
      },
      adopt: {
        label: 'Adopt these changes',
        running: 'Adopting…',
        asks: (files: string) =>
          `These files changed after the copy was made (your edits, or another adoption): ${files}. Adopting would overwrite your version.`,
        anyway: 'Adopt anyway',
        keep: 'Keep mine',
        done: (count: number) => `Adopted — ${counted(count, 'file')} into the workspace`,
        failed: "Couldn't adopt that",
      },
    },
    // Starts with a comma, as it continues the `done` text of an action and is never shown alone.
    someFailed: (count: number) => `, ${count} could not be`,
    // Used when an adoption reports files in its way. That counts as failed, and no number of
    // adopted files is shown.
    nothingAdopted: (files: string) => `Nothing was adopted, since this could not be replaced: ${files}`,
  },
  zh: {
    states: { running: '正在处理', done: '完成', cancelled: '已取消', failed: '没成功' },
    roles: { writer: '写', reviewer: '审', fixer: '改', candidate: '候选', step: '' },
    inCopy: '在副本里',
    copyKept: '副本保留两天；采用后进工作区',
    copyGone: '副本已清理',
    adopted: '已采用',
    inFolder: (name: string) => `在 ${name}`,
    showResult: '查看结果',
    hideResult: '收起结果',
    cut: '太长了，只留了前面一部分',
    stop: '停下',
    tryAgain: '再来一次',
    startedAgain: '已开始跑一次，结果会出现在聊天里',
    handTo: (name: string) => `换 ${name}`,
    earlierSteps: (count: number) => `前面还有 ${count} 步`,
    // The mark for a cut list goes between number and noun: 200 cut entries give "改了 200+ 个文件".
    changed: (count: number, isCut: boolean) => `改了 ${count}${isCut ? '+' : ''} 个文件`,
    kinds: { added: '（新）', deleted: '（删）', modified: '' },
    noChanges: '没有改动文件',
    viewChanges: '查看改动',
    showFolder: SHOW_FOLDER.zh,
    showLog: '显示日志文件',
    undone: '已撤销',
    noUndo: '无法撤销',
    undoRound: '撤销整轮',
    actions: {
      undo: {
        label: '撤销这次改动',
        running: '撤销中…',
        asks: (files: string) => `这些文件在运行结束后又被改过：${files}。撤销会把那些改动也退掉。`,
        anyway: '仍然撤销',
        keep: '算了',
        // With 3 files restored and 1 failed, the toast reads "已恢复 3 个文件，1 个没成功".
        done: (count: number) => `已恢复 ${count} 个文件`,
        failed: '没撤销成功',
      },
      redo: {
        label: '找回这些改动',
        running: '找回中…',
        asks: (files: string) => `这些文件在撤销之后又被改过：${files}。找回改动会覆盖你的版本。`,
        anyway: '仍然找回',
        keep: '算了',
        done: (count: number) => `已找回 ${count} 个文件的改动`,
        failed: '改动没找回来，再试一次',
      },
      adopt: {
        label: '采用这份改动',
        running: '采用中…',
        asks: (files: string) =>
          `这些文件在副本做好之后又变过（你改的，或采用了另一份）：${files}。采用会覆盖你的版本。`,
        anyway: '仍然采用',
        keep: '算了',
        done: (count: number) => `已采用，${count} 个文件进了工作区`,
        failed: '没采用成功',
      },
    },
    // Brings its own full-width comma, so the caller joins the two parts without a space.
    someFailed: (count: number) => `，${count} 个没成功`,
    nothingAdopted: (files: string) => `什么都没采用，因为这些没能替换：${files}`,
  },
}

/**
 * Enough to recognise what is at stake, while the question stays short enough to read.
 */
const MOST_ASKED = 20

/** Names the files about which the user is asked. There may be thousands. */
export function namedFiles(paths: string[], language: InterfaceLanguage): string {
  // With 23 paths, the first 20 are named and " … (+3)" follows. With exactly 20 nothing is added.
  const more = paths.length > MOST_ASKED ? ` … (+${paths.length - MOST_ASKED})` : ''
  return paths.slice(0, MOST_ASKED).join(BETWEEN_NAMES[language]) + more
}

/**
 * Lower than the limit for questions, since this line is on the card all the time.
 */
const MOST_PATHS = 6

/** Names the first files, with a mark on those that are new or deleted. */
export function changedPaths(changes: NonNullable<AgentRun['changes']>, language: InterfaceLanguage): string {
  // The marks bring their own space or brackets, and the one for modified files is empty, so they
  // can be appended to the path as they are.
  const { kinds } = RUN_TEXTS[language]
  const named = changes.slice(0, MOST_PATHS).map(({ path, kind }) => path + kinds[kind])
  // With 8 changes, 6 are named and " …" follows without a number, as the card states the count
  // just before. An empty list gives an empty text.
  return named.join(BETWEEN_NAMES[language]) + (changes.length > MOST_PATHS ? ' …' : '')
}
