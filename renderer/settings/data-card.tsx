/*
 * Draws the card for the user's data, with an export, a switch for error reports and the deletion
 * of the account. The switch is a saved setting, while the export keeps its progress and result in
 * its own component state. An export ends in one of three ways: a path, a reason for the failure,
 * or nothing when the user cancelled.
 */
import { useState } from 'react'
import { friendlyError } from '../app/error-text.ts'
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { isMac, THIS_MAC } from '../ui/machine.ts'
import { DeleteAccount } from './delete-account.tsx'
import { ToggleRow } from './toggle-row.tsx'

const errorReports = createSavedSettings({
  load: async () => ({ on: await ombrel.data.getErrorReports() }),
  // A change without `on` turns the reports off, so they are switched on only by an explicit true.
  // The result has the same shape as what `load` gives.
  async save({ on = false }: { on?: boolean }) {
    await ombrel.data.setErrorReports(on)
    return { on }
  },
})

const TEXTS = {
  en: {
    title: 'Your data',
    intro: `Your files live on ${THIS_MAC.en}. Export your meetings, knowledge, journal, memory, and chat as one zip — no lock-in.`,
    export: 'Export my data',
    exporting: 'Exporting…',
    saved: (path: string) => `Saved to ${path}`,
    failed: (reason: string) => `Export failed — ${reason}`,
    later: 'try again in a moment.',
    reports: 'Send error reports',
    reportsMore: `When something fails — a recording that won't start or stops on its own, a summary, dictation, connecting Google, sending the notes — Ombrel sends us what failed and the last few minutes of its own logs: the app and ${isMac ? 'macOS' : 'system'} versions and the error, never audio, transcripts, notes or chat. Meeting titles, names and addresses are removed before anything leaves ${isMac ? 'your Mac' : 'your computer'}. Kept 30 days.`,
  },
  zh: {
    title: '你的数据',
    intro: `你的文件都在${THIS_MAC.zh}上。可以把会议、知识、日志、记忆和聊天导出成一个 zip——不锁定你的数据。`,
    export: '导出我的数据',
    exporting: '正在导出…',
    saved: (path: string) => `已保存到 ${path}`,
    failed: (reason: string) => `导出失败——${reason}`,
    later: '请稍后再试。',
    reports: '发送错误报告',
    reportsMore: `出现故障时——录音无法开始或自行停止、纪要、听写、连接 Google、发送会议纪要——Ombrel 会把故障内容和最近几分钟自身的日志发给我们：应用和${isMac ? ' macOS ' : '系统'}的版本以及错误信息，绝不包含声音、转写、笔记或聊天。会议标题、姓名和地址会先去掉，再离开你的${isMac ? ' Mac' : '电脑'}。保留 30 天。`,
  },
}

export function DataCard() {
  const texts = TEXTS[useLanguage()]
  const { settings, problem, change } = useSavedSettings(errorReports)
  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem}>
      <Export />
      <ToggleRow
        title={texts.reports}
        subtitle={texts.reportsMore}
        checked={settings?.on ?? true}
        onChange={(on) => void change({ on })}
        disabled={!settings}
      />
      <DeleteAccount />
    </SettingsCard>
  )
}

/**
 * What the user is told after an export. The two forms share no field, so the display tells them
 * apart by which key is present.
 */
type Outcome = { path: string } | { reason: string }

function Export() {
  const texts = TEXTS[useLanguage()]
  const [isRunning, setRunning] = useState(false)
  const [outcome, setOutcome] = useState<Outcome | null>(null)

  // The old outcome is cleared first, so a message from an earlier export doesn't stand beside the
  // busy button. Both failed answers and thrown errors come back from `exportData` as an outcome,
  // which is why the last step that frees the button needs no `finally`.
  async function run() {
    setRunning(true)
    setOutcome(null)
    setOutcome(await exportData(texts.later))
    setRunning(false)
  }

  // The status element stays in the page even when it is empty, because screen readers announce
  // text reliably only when it appears inside a live region that already exists.
  return (
    <div className="pt-2 pb-3">
      <Button busy={isRunning} onClick={() => void run()}>
        {isRunning ? texts.exporting : texts.export}
      </Button>
      <div role="status" className="wrap-anywhere select-text">
        {outcome && 'path' in outcome && <p className="mt-2 text-success">{texts.saved(outcome.path)}</p>}
        {outcome && 'reason' in outcome && <p className="mt-2 text-danger">{texts.failed(outcome.reason)}</p>}
      </div>
    </div>
  )
}

/** Returns null when the user has cancelled the file dialog. */
async function exportData(fallback: string): Promise<Outcome | null> {
  try {
    const answer = await ombrel.data.export()
    if (answer.ok) return { path: answer.path }
    // `||` also replaces an empty error with the fallback. So "canceled" gives null and no
    // message, "disk full" gives the reason "disk full", and an empty error gives the text to try
    // again.
    return answer.error === 'canceled' ? null : { reason: answer.error || fallback }
  } catch (error) {
    return { reason: friendlyError(error, fallback) }
  }
}
