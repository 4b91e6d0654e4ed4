// The panel in the chat with which the user connects Google Workspace.

import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { useState } from 'react'
import type { GoogleSetupSnapshot } from '../../src/shared/contract/google.ts'
import type { GoogleService } from '../../src/shared/google-services.ts'
import { allServicesWork, isSignedIn } from '../../src/shared/google-setup.ts'
import { TEXT_NOT_SAVED } from '../app/saved-settings.ts'
import { ombrel } from '../ombrel.ts'
import { takeFocus } from '../ui/behaviour/keep-focus.ts'
import { Button } from '../ui/button.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { SavedField } from '../ui/fields/saved-field.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { THIS_MAC } from '../ui/machine.ts'
import { SERVICE_LABELS } from './service-words.ts'
import { isSimple, placeInSetup, Steps } from './steps.tsx'
import { readSetup, runSetup, useSetup } from './use-setup.ts'

/**
 * The keys `simple` and `advanced` are also the values of `Mode`, which is how the components find
 * the texts for the current mode. Of each, `name` and `about` stand on the card for choosing,
 * `summary` at the top of the open panel, and `account` beside the label of the email field.
 */
const TEXTS = {
  en: {
    title: 'Connect Google Workspace',
    simple: {
      name: 'Simple',
      about: "Ombrel's sign-in · Calendar, Drive, Docs, Sheets",
      summary:
        'Sign in with Google and tick the permissions. About a minute. Drive covers files Ombrel creates or uploads; for Gmail, or searching all of Drive, switch to Advanced.',
      account: 'The account that signs in',
    },
    advanced: {
      name: 'Advanced',
      about: 'Your own Google project · + Gmail, all of Drive',
      summary: `Your own Google project: adds Gmail and searching all of Drive; the sign-in stays on ${THIS_MAC.en}. Five steps, about 3 minutes.`,
      account: 'Pins the Cloud Console to the right account',
    },
    noSimple: "This build doesn't carry Ombrel's sign-in client",
    mode: 'Setup mode',
    // Stands under the title only while the panel is collapsed, for example "Step 2 of 5".
    step: (next: number, total: number) => `Step ${next} of ${total}`,
    email: 'Google account to use',
    services: 'Services to connect',
    expand: 'Expand',
    collapse: 'Collapse',
    stop: 'Stop for now',
    // Mail is only promised if Gmail is among the chosen services: `finish(true)` ends in
    // "calendar and mail", `finish(false)` in "calendar".
    finish: (hasMail: boolean) => `Finish — show today's calendar${hasMail ? ' and mail' : ''}`,
  },
  zh: {
    title: '连接 Google Workspace',
    simple: {
      name: '简单',
      about: 'Ombrel 的登录 · 日历、Drive、文档、表格',
      summary:
        '用 Google 登录，勾上权限就好。约 1 分钟。Drive 只包含 Ombrel 创建或上传的文件；要用 Gmail 或搜索整个 Drive，切到「高级」。',
      account: '用哪个账号登录',
    },
    advanced: {
      name: '高级',
      about: '自己的 Google 项目 · 加 Gmail、整个 Drive',
      summary: `用你自己的 Google 项目：多出 Gmail 和整个 Drive 的搜索，登录留在${THIS_MAC.zh}上。五步，约 3 分钟。`,
      account: '让 Google 控制台打开在正确的账号上',
    },
    noSimple: '这个版本没有带 Ombrel 的登录客户端',
    mode: '设置方式',
    step: (next: number, total: number) => `第 ${next} 步，共 ${total} 步`,
    email: '用哪个 Google 账号',
    services: '要连接的服务',
    expand: '展开',
    collapse: '收起',
    stop: '先不设置了',
    finish: (hasMail: boolean) => `完成，看看今天的日程${hasMail ? '和邮件' : ''}`,
  },
}

/**
 * The action that the core carries out to switch to each mode. `ModeChoice` hands it to
 * `runSetup`, so these strings are part of what the core understands and not free to rename here.
 */
const MODES = { simple: 'use_bundled', advanced: 'use_own' } as const
type Mode = keyof typeof MODES

/**
 * The mode isn't stored in the panel but derived from the snapshot each time, so the selected
 * card, the summary and the account note can't disagree.
 */
const modeOf = (setup: GoogleSetupSnapshot): Mode => (isSimple(setup) ? 'simple' : 'advanced')

/**
 * The panel gets the snapshot from its parent and asks for changes through the core or the chat.
 * It never edits the snapshot itself.
 */
export interface SetupPanelProps {
  setup: GoogleSetupSnapshot
  /** Sends a message of the user. */
  onSend: (text: string) => void
}

/**
 * Puts the whole set-up together: mode, account, services and steps, with the last problem and the
 * finishing button below. Stopping and finishing only send `/setup stop` or `/setup done` as a
 * message. The panel doesn't close itself; `SetupPlace` removes it once the snapshot is no longer
 * active.
 */
export function SetupPanel({ setup, onSend }: SetupPanelProps) {
  // Collapsing is kept here alone, so a panel that is mounted anew starts open.
  const [isOpen, setOpen] = useState(true)
  const problem = useSetup((known) => known.problem)
  // The language comes from the snapshot and not from the interface, and the section's `lang`
  // attribute says the same, so that a screen reader pronounces the texts accordingly.
  const texts = TEXTS[setup.lang]
  const { next, total } = placeInSetup(setup)
  // Only the middle part scrolls and collapses. The problem and the finishing button stand outside
  // it, so they stay visible in a collapsed panel, too. The alert's element is present even
  // without a problem, hidden by `empty:hidden`, since screen readers announce text more reliably
  // when it arrives in an existing live region. The services can only be chosen until the user has
  // signed in.
  return (
    <section
      lang={setup.lang}
      aria-label={texts.title}
      className="mb-3 flex max-h-[55vh] animate-appear flex-col overflow-hidden rounded-xl border border-line bg-card shadow-card"
    >
      <header className="flex items-center gap-2 px-4 pt-3 pb-2.5">
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-semibold text-ink">{texts.title}</h2>
          {!isOpen && <p className="mt-0.5 text-sm text-muted">{texts.step(next, total)}</p>}
        </div>
        <IconButton
          label={isOpen ? texts.collapse : texts.expand}
          aria-expanded={isOpen}
          icon={isOpen ? <ChevronDown size={16} /> : <ChevronUp size={16} />}
          onClick={() => setOpen(!isOpen)}
        />
        <IconButton label={texts.stop} icon={<X size={16} />} onClick={() => onSend('/setup stop')} />
      </header>
      {isOpen && (
        <div className="min-h-0 overflow-y-auto border-t border-line px-4 pt-3">
          <p className="mb-3 text-sm text-pretty text-muted">{texts[modeOf(setup)].summary}</p>
          <ModeChoice setup={setup} />
          <Account setup={setup} />
          {!isSignedIn(setup) && <Services setup={setup} />}
          <Steps setup={setup} />
        </div>
      )}
      <p role="alert" className="border-t border-line px-4 py-2.5 text-pretty text-danger empty:hidden">
        {problem}
      </p>
      {allServicesWork(setup) && (
        <div className="border-t border-line px-4 py-3">
          {/* With the last step, the button that had the keyboard's focus has gone. */}
          <Button ref={takeFocus} variant="primary" onClick={() => onSend('/setup done')}>
            {texts.finish(setup.services.includes('gmail'))}
          </Button>
        </div>
      )}
    </section>
  )
}

/**
 * Lets the user switch between the two ways to connect. The selected card follows the snapshot, so
 * a click alone doesn't move the selection. A click on the mode already in use does nothing, and
 * neither does one while another action runs.
 */
function ModeChoice({ setup }: { setup: GoogleSetupSnapshot }) {
  const texts = TEXTS[setup.lang]
  const isRunning = useSetup(({ running }) => running !== null)
  return (
    <Choice
      look="cards"
      label={texts.mode}
      value={modeOf(setup)}
      options={(['simple', 'advanced'] as const).map((value) => {
        // Only the simple mode depends on the sign-in client that comes with the build. Without
        // it, the card stays visible but disabled, and its tooltip gives the reason.
        const isMissing = value === 'simple' && !setup.status.bundledAvailable
        return {
          value,
          label: texts[value].name,
          about: texts[value].about,
          title: isMissing ? texts.noSimple : undefined,
          disabled: isMissing,
        }
      })}
      // While an action runs, the choices are not disabled, since the chosen one would lose the keyboard's focus.
      onChange={(mode) => !isRunning && mode !== modeOf(setup) && void runSetup(MODES[mode])}
      className="sm:grid-cols-2"
    />
  )
}

function Account({ setup }: { setup: GoogleSetupSnapshot }) {
  const texts = TEXTS[setup.lang]

  // Gives the field a plain yes or no instead of an error.
  async function save(email: string) {
    // Both outcomes are handled inside `then`, so a refused address doesn't throw and the lines
    // below run in either case.
    const isSaved = await ombrel.google.setupEmail(email).then(
      () => true,
      () => false,
    )
    // Read again after a failure as well, and before the field learns the outcome, because its
    // value comes from the snapshot.
    await readSetup()
    return isSaved
  }

  return (
    <div className="mt-3">
      <p className="mb-1.5 text-sm text-muted">
        <span className="font-medium text-ink">{texts.email}</span> · {texts[modeOf(setup)].account}
      </p>
      <SavedField
        label={texts.email}
        value={setup.email ?? ''}
        placeholder="you@gmail.com"
        refused={TEXT_NOT_SAVED[setup.lang]}
        onSave={save}
      />
    </div>
  )
}

/**
 * Shows one toggle per service. Which of them are on comes from the snapshot alone, so a button
 * changes after the set-up has been read again, not at the click.
 */
function Services({ setup }: { setup: GoogleSetupSnapshot }) {
  const { services, lang } = setup
  // The simple mode offers no Gmail, which leaves Calendar, Drive, Docs and Sheets. This filters
  // the buttons only and leaves the chosen services as they are.
  const offered = (Object.keys(SERVICE_LABELS) as GoogleService[]).filter(
    (service) => service !== 'gmail' || !isSimple(setup),
  )

  async function toggle(service: GoogleService) {
    const others = services.filter((one) => one !== service)
    // If taking the service out made the list shorter, it was on and is now off; otherwise it is
    // added at the end. From `calendar, drive`, a click on Drive gives `calendar`, and one on Docs
    // gives `calendar, drive, docs`.
    const chosen = others.length < services.length ? others : [...services, service]
    // At least one service must remain, so a click on the last one that is on changes nothing.
    if (chosen.length === 0) return
    // The core receives the complete new list, not the difference. A failure is swallowed here,
    // and reading the set-up again then shows what really applies.
    await ombrel.google.setupServices(chosen).catch(() => {})
    await readSetup()
  }

  return (
    <fieldset className="mt-3">
      <legend className="mb-1.5 text-sm font-medium text-ink">{TEXTS[lang].services}</legend>
      <div className="flex flex-wrap gap-1.5">
        {offered.map((service) => {
          const isOn = services.includes(service)
          return (
            <Button
              key={service}
              size="sm"
              variant={isOn ? 'primary' : 'secondary'}
              aria-pressed={isOn}
              onClick={() => void toggle(service)}
            >
              {SERVICE_LABELS[service]}
            </Button>
          )
        })}
      </div>
    </fieldset>
  )
}
