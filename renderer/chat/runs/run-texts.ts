import type { AgentRun } from '../../../src/shared/contract/chat.ts'
import { counted } from '../../../src/shared/counts.ts'

export const RUN_TEXTS = {
  en: {
    states: { running: 'working', done: 'done', cancelled: 'cancelled', failed: 'did not finish' },
    roles: { writer: 'writes', reviewer: 'reviews', fixer: 'fixes', candidate: 'candidate', step: '' },
    inCopy: 'in a copy',
    copyKept: 'Copies are kept for two days; adopt to bring it into the workspace',
    copyGone: 'copy cleaned up',
    adopted: 'adopted',
    inFolder: (name: string) => `in ${name}`,
    showResult: 'Show result',
    hideResult: 'Hide result',
    cut: 'Long — only the first part was kept',
    stop: 'Stop',
    tryAgain: 'Try again',
    handTo: (name: string) => `Hand to ${name}`,
    earlierSteps: (count: number) => counted(count, 'earlier step'),
    changed: (count: number, isCut: boolean) =>
      isCut ? `Changed ${count}+ files` : `Changed ${counted(count, 'file')}`,
    kinds: { added: ' (new)', deleted: ' (deleted)', modified: '' },
    noChanges: 'No files changed',
    viewChanges: 'View changes',
    showFolder: 'Show in Finder',
    showLog: 'Show log file',
    undo: 'Undo these changes',
    undoRound: 'Undo the whole round',
    undoing: 'Undoing…',
    undone: 'Undone',
    undoAsks: (files: string) =>
      `These files changed after the run: ${files}. Undo would take those changes back too.`,
    undoAnyway: 'Undo anyway',
    keepThem: 'Keep them',
    adopt: 'Adopt these changes',
    adopting: 'Adopting…',
    adoptAsks: (files: string) =>
      `These files changed after the copy was made (your edits, or another adoption): ${files}. Adopting would overwrite your version.`,
    adoptAnyway: 'Adopt anyway',
    keepMine: 'Keep mine',
    restored: (count: number) => `Put back ${counted(count, 'file')}`,
    applied: (count: number) => `Adopted — ${counted(count, 'file')} into the workspace`,
    someFailed: (count: number) => `, ${count} could not be`,
    notUndone: "Couldn't undo that",
    notTakenBack: "Couldn't bring the changes back — try again.",
    notAdopted: "Couldn't adopt that",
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
    handTo: (name: string) => `换 ${name}`,
    earlierSteps: (count: number) => `前面还有 ${count} 步`,
    changed: (count: number, isCut: boolean) => `改了 ${count}${isCut ? '+' : ''} 个文件`,
    kinds: { added: '（新）', deleted: '（删）', modified: '' },
    noChanges: '没有改动文件',
    viewChanges: '查看改动',
    showFolder: '在 Finder 打开',
    showLog: '显示日志文件',
    undo: '撤销这次改动',
    undoRound: '撤销整轮',
    undoing: '恢复中…',
    undone: '已撤销',
    undoAsks: (files: string) => `这些文件在运行结束后又被改过：${files}。撤销会把那些改动也退掉。`,
    undoAnyway: '仍然撤销',
    keepThem: '算了',
    adopt: '采用这份改动',
    adopting: '采用中…',
    adoptAsks: (files: string) =>
      `这些文件在副本做好之后又变过（你改的，或采用了另一份）：${files}。采用会覆盖你的版本。`,
    adoptAnyway: '仍然采用',
    keepMine: '算了',
    restored: (count: number) => `已恢复 ${count} 个文件`,
    applied: (count: number) => `已采用，${count} 个文件进了工作区`,
    someFailed: (count: number) => `，${count} 个没成功`,
    notUndone: '没撤销成功',
    notTakenBack: '改动没恢复成，再试一次。',
    notAdopted: '没采用成功',
  },
}

const MOST_PATHS = 6

/** Names the first files, with a mark on those that are new or deleted. */
export function changedPaths(
  changes: AgentRun['changes'] = [],
  language: keyof typeof RUN_TEXTS = 'en',
): string {
  const { kinds } = RUN_TEXTS[language]
  const named = changes.slice(0, MOST_PATHS).map(({ path, kind }) => path + kinds[kind])
  return named.join(', ') + (changes.length > MOST_PATHS ? ' …' : '')
}
