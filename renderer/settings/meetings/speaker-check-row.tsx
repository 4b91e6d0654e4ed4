/*
 * Runs the speaker detection check on request and shows its outcome below the row. A click calls
 * check, which keeps either a report in found or a message in problem. The render gives the
 * message precedence, and a report appears as its verdict plus the line from seenWindows.
 */
import { useState } from 'react'
import type { SpeakerDiagnosis } from '../../../src/shared/contract/speakers.ts'
import { friendlyError } from '../../app/error-text.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { seenWindows } from './seen-windows.ts'

const TEXTS = {
  en: {
    title: 'Check speaker detection',
    subtitle:
      "Run this during a call: Ombrel inspects the meeting window and reports why names are or aren't showing. Keeps a report you can send us if names still don't show.",
    check: 'Check now',
    checking: 'Checking…',
    failed: "Couldn't run the check — try again during a call.",
  },
  zh: {
    title: '检查说话人识别',
    subtitle:
      '请在通话中运行：Ombrel 会查看会议窗口，说明名字为什么显示或不显示。会留下一份报告，如果名字仍不显示，可以发给我们。',
    check: '立即检查',
    checking: '检查中…',
    failed: '没能完成检查——请在通话中再试一次。',
  },
}

export function SpeakerCheckRow() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const [isRunning, setRunning] = useState(false)
  const [found, setFound] = useState<SpeakerDiagnosis | null>(null)
  const [problem, setProblem] = useState<string | null>(null)

  async function check() {
    setRunning(true)
    // Only the message is cleared here. An earlier report stays in found, so it remains visible
    // while the next check runs.
    setProblem(null)
    try {
      setFound(await ombrel.speakers.diagnose())
    } catch (error) {
      setProblem(friendlyError(error, texts.failed))
    }
    // Reached after success and failure alike, because the catch above does not throw again;
    // otherwise the button would stay busy.
    setRunning(false)
  }

  // The status element is always rendered, even with nothing in it, and the empty:hidden class
  // takes it out of the layout until there is text.
  return (
    <SettingRow
      title={texts.title}
      subtitle={texts.subtitle}
      below={
        <div role="status" className="mt-2 select-text empty:hidden">
          {problem && <p className="text-danger">{problem}</p>}
          {!problem && found && (
            <>
              <p className="text-ink">{found.verdict}</p>
              <p className="mt-0.5 text-sm text-faint">{seenWindows(found.windows, language)}</p>
            </>
          )}
        </div>
      }
    >
      <Button busy={isRunning} onClick={() => void check()}>
        {isRunning ? texts.checking : texts.check}
      </Button>
    </SettingRow>
  )
}
