/*
 * Draws the card for recording and consent, which combines two separately saved settings: the
 * consent choices and the offer to send notes after a meeting. Switches save at once, except that
 * turning off the consent notice first opens a warning dialog and saves only when the user
 * confirms. Until a setting has loaded, its switches show default values and are disabled. The
 * card has room for one problem, and one from the consent choices goes before one from the notes
 * offer.
 */
import { useState } from 'react'
import type { RecordingConsentSettings } from '../../src/shared/contract/settings.ts'
import { RECORDING_CONSENT_DEFAULTS } from '../../src/shared/defaults.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { recordingConsent } from '../app/recording/recording-consent.ts'
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { isMac, THIS_MAC } from '../ui/machine.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { shortcut } from '../ui/shortcut.ts'
import { ToggleRow } from './toggle-row.tsx'

/**
 * The notes calls work with a bare boolean, while the saved settings here work with objects and
 * partial changes. So load and save both wrap the value as `{ offer }`, and the two have to keep
 * the same shape.
 */
const notesOffer = createSavedSettings({
  load: async () => ({ offer: await ombrel.notes.getOffer() }),
  async save(changes: { offer?: boolean }) {
    // A change without `offer` counts as true, which is also what the switch shows before the
    // value has loaded.
    const offer = changes.offer ?? true
    await ombrel.notes.setOffer(offer)
    return { offer }
  },
})

/**
 * The settings that get a switch on this card. The acknowledgement is left out because it has no
 * row here. Both languages check their `rows` against this type, so a key added to the consent
 * settings fails the type check until it has a title and a subtitle in English and in Chinese.
 */
type Choice = Exclude<keyof RecordingConsentSettings, 'consentAcknowledged'>

const TEXTS = {
  en: {
    title: 'Recording & consent',
    intro: `Ombrel records from ${THIS_MAC.en} and does not announce itself to the other participants — telling them is on you, and in many places the law requires it. These settings keep that honest.`,
    rows: {
      consentNotice: [
        'Consent notice',
        "A card asks you to confirm you've told everyone before your first recording; after that a short reminder fades in at the top of the live window on every start. An outside tool starting a recording through Ombrel always gets the card.",
      ],
      consentEveryTime: [
        'Show the card before every recording',
        `Instead of once. Adds a click to ${shortcut(RECORD_KEYS)}, the menu bar, Setup and the call banner every time.`,
      ],
      readScreen: [
        'Read the shared screen during meetings',
        `Every 6 s the meeting window is read on ${THIS_MAC.en} into text (slides, docs) for better notes and summaries. No screenshot is saved or uploaded; the text joins the notes, the summary and the meeting's Knowledge page. The live window's switch turns it off for one meeting.`,
      ],
      autoDetect: [
        'Offer to record when a call is detected',
        `When ${isMac ? 'Zoom, Teams, Meet, Lark, Feishu or FaceTime' : 'Zoom'} starts a call, a banner offers to take notes. Off = no banner, no detection-based starts. Nothing records without you pressing Start either way.`,
      ],
      calendarNudge: [
        'Offer to record calendar meetings',
        "When a calendar event starts, a banner offers to take notes — for in-person and phone meetings the detector can't see. Needs a linked calendar.",
      ],
    } satisfies Record<Choice, [string, string]>,
    offer: [
      'Offer to send the notes to the invite',
      'After a meeting from your calendar, offer to email the notes to the people on the invite. Everyone is selected and you remove anyone before it goes; 4 seconds to undo. Nothing is sent until you press Send.',
    ],
    question: 'Turn off the consent notice?',
    warning:
      'Recordings will start immediately, with nothing on screen reminding you to tell the other participants. Ombrel never tells them for you. You remain responsible for any notice or consent your local law requires — in all-party-consent jurisdictions that means everyone on the call.',
    wayBack: 'You can turn it back on here any time.',
    keep: 'Keep it on',
    turnOff: 'Turn off — I understand',
  },
  zh: {
    title: '录音与告知',
    intro: `Ombrel 在${THIS_MAC.zh}上录音，不会向其他参会者表明自己的存在——告知他们是你的责任，很多地方的法律也这样要求。下面的设置帮你把这件事做到位。`,
    rows: {
      consentNotice: [
        '录音告知提示',
        '第一次录音前，会有一张卡片请你确认已告知所有人；之后每次开始录音，会议窗口顶部会短暂出现一条提醒。外部工具通过 Ombrel 开始录音时，卡片总会出现。',
      ],
      consentEveryTime: [
        '每次录音前都显示卡片',
        `不只第一次。用 ${shortcut(RECORD_KEYS)}、菜单栏、会议设置或通话横幅开始时，每次都要多点一下。`,
      ],
      readScreen: [
        '会议中读取共享屏幕',
        `每 6 秒在${THIS_MAC.zh}上把会议窗口里的内容（幻灯片、文档）读成文字，让笔记和纪要更完整。不保存也不上传截图；文字会进入笔记、纪要和这次会议的知识页面。会议窗口里的开关可以只关闭这一次。`,
      ],
      autoDetect: [
        '检测到通话时提议录音',
        `${isMac ? 'Zoom、Teams、Meet、Lark、飞书或 FaceTime' : 'Zoom'} 开始通话时，会出现横幅问你要不要做笔记。关闭后不再出现横幅，也不会因检测到通话而开始。无论开关，你不按「开始」就不会录音。`,
      ],
      calendarNudge: [
        '提议为日历会议录音',
        '日历中的会议开始时，会出现横幅问你要不要做笔记——适合检测不到的面对面会议和电话。需要关联日历。',
      ],
    } satisfies Record<Choice, [string, string]>,
    offer: [
      '提议把会议纪要发给受邀者',
      '日历中的会议结束后，提议用邮件把会议纪要发给受邀的人。默认全选，发送前可以去掉任何人；发出后有 4 秒可以撤回。你不按「发送」就不会发出任何内容。',
    ],
    question: '关闭录音告知提示？',
    warning:
      '录音会立即开始，屏幕上不再有任何提醒让你告知其他参会者。Ombrel 不会替你告知他们。当地法律要求的告知或同意仍由你负责——在要求各方同意的地区，这意味着通话中的每一个人。',
    wayBack: '你随时可以在这里重新打开。',
    keep: '保持打开',
    turnOff: '关闭——我明白',
  },
}

export function ConsentCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { settings, problem, change } = useSavedSettings(recordingConsent)
  const notes = useSavedSettings(notesOffer)
  const [isAsking, setAsking] = useState(false)
  // Stands in for the settings while they load, so that the rows can be drawn at once. Only the
  // display may use it: whether a switch can be used depends on `settings` itself.
  const shown = settings ?? RECORDING_CONSENT_DEFAULTS

  // Builds the switch for one choice. Without a handler of its own, a row saves the new value
  // under its own key: turning on `readScreen` calls `change({ readScreen: true })` and leaves the
  // other choices out of the change. A handler passed in replaces that saving completely, so it
  // has to call `change` itself.
  const row = (choice: Choice, onChange: (isOn: boolean) => void = (isOn) => change({ [choice]: isOn })) => {
    const [title, subtitle] = texts.rows[choice]
    return (
      <ToggleRow
        title={title}
        subtitle={subtitle}
        checked={shown[choice]}
        onChange={onChange}
        disabled={!settings}
      />
    )
  }

  // Turning the consent notice off only opens the dialog. The switch takes its position from the
  // settings, so it stays on until the change is really made, and closing the dialog or keeping
  // the notice needs nothing to be undone. The row for showing the card every time is hidden while
  // the notice is off, but hiding it doesn't change its stored value.
  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem ?? notes.problem}>
      {row('consentNotice', (isOn) => (isOn ? change({ consentNotice: true }) : setAsking(true)))}
      {shown.consentNotice && row('consentEveryTime')}
      {row('readScreen')}
      {row('autoDetect')}
      {row('calendarNudge')}
      <ToggleRow
        title={texts.offer[0]!}
        subtitle={texts.offer[1]}
        checked={notes.settings?.offer ?? true}
        onChange={(offer) => void notes.change({ offer })}
        disabled={!notes.settings}
      />
      <Dialog
        isAlert
        open={isAsking}
        onClose={() => setAsking(false)}
        title={texts.question}
        description={texts.warning}
        footer={
          <>
            <Button onClick={() => setAsking(false)}>{texts.keep}</Button>
            <Button
              variant="danger"
              onClick={() => {
                // The dialog closes before the saving starts and doesn't wait for it, so the
                // result shows in the card and not in the dialog.
                setAsking(false)
                void change({ consentNotice: false })
              }}
            >
              {texts.turnOff}
            </Button>
          </>
        }
      >
        <p className="text-muted">{texts.wayBack}</p>
      </Dialog>
    </SettingsCard>
  )
}
