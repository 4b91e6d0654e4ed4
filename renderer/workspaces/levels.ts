import type { WorkspaceLevel } from '../../src/shared/contract/workspaces.ts'
import type { Texts } from '../../src/shared/interface-language.ts'

/** What agents may do in a folder, from the least to the most. `short` follows the name of a folder. */
export const LEVEL_TEXTS: Texts<Record<WorkspaceLevel, { label: string; short: string; blurb: string }>> = {
  en: {
    read: {
      label: 'Read only',
      short: 'read only',
      blurb: 'Teammates can read and search the folder. Nothing changes.',
    },
    edit: {
      label: 'Can edit files',
      short: 'can edit files',
      blurb:
        'They can create and change files; a snapshot before each run lets you undo. Codex may also run sandboxed project commands.',
    },
    run: {
      label: 'Can edit and run commands',
      short: 'can edit and run commands',
      blurb:
        "Also project commands: tests, builds, linters. Commands run with your account's full access — only for folders and tasks you trust.",
    },
  },
  zh: {
    read: { label: '只读', short: '只读', blurb: '队友可以阅读和搜索这个文件夹，不会改动任何东西。' },
    edit: {
      label: '可改文件',
      short: '可改文件',
      blurb: '队友可以新建和修改文件；每次运行前都会拍快照，可以撤销。Codex 还可以在沙盒里跑项目命令。',
    },
    run: {
      label: '可改并跑命令',
      short: '可改并跑命令',
      blurb: '还可以跑项目命令：测试、构建、代码检查。命令拥有你账号的全部权限——只用于你信任的文件夹和任务。',
    },
  },
}
