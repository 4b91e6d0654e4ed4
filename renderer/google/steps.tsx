// The steps in which the user connects Google Workspace: two with Ombrel's own Google project, five with one of their own.

import { RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import type { GoogleSetupPage, GoogleSetupSnapshot } from '../../src/shared/contract/google.ts'
import type { GoogleService } from '../../src/shared/google-services.ts'
import { allServicesWork, isSignedIn } from '../../src/shared/google-setup.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { CHECK_WORDS, SERVICE_LABELS } from './service-words.ts'
import { STEP_TEXTS } from './setup-texts.ts'
import { type Instruction, SetupButton, SetupLink, Step } from './step.tsx'
import { pickClient, runSetup, useSetup } from './use-setup.ts'

/** The name that the user gives everything in Google's forms. */
const NAME = 'Ombrel'

/**
 * Steps counts number from 1 and sets isNext on exactly one step, because placeInSetup always
 * answers with a place between 1 and the number of steps shown.
 */
interface StepProps {
  setup: GoogleSetupSnapshot
  number: number
  isNext: boolean
}

/** Google may also reject the client that is there. */
const hasClient = ({ status, login }: GoogleSetupSnapshot) => status.clientReady && !login.needsClient

/**
 * Decides between the short and the long set-up. The steps also ask it for their hints, for the
 * button that leads to the testers, and for what a service that is turned off offers.
 */
export const isSimple = ({ status }: GoogleSetupSnapshot) => status.clientSource === 'bundled'

/**
 * The order must match that of the done list in placeInSetup, since Steps compares positions and
 * not names. A step added here needs an entry at the same place there, or the wrong step is marked
 * as next.
 */
const stepsOf = (setup: GoogleSetupSnapshot) =>
  isSimple(setup) ? [SignInStep, CheckStep] : [ProjectStep, ConsentStep, ClientStep, SignInStep, CheckStep]

/** Returns which step comes next, counted from 1, and how many there are. */
export function placeInSetup(setup: GoogleSetupSnapshot): { next: number; total: number } {
  const { progress } = setup
  // The check at the end has no entry of its own, which is why the total is one more than this
  // list: 1 + 1 = 2 steps with the bundled client, 4 + 1 = 5 otherwise. indexOf looks for the
  // boolean false, so an entry that is undefined would count as done.
  const done = isSimple(setup)
    ? [isSignedIn(setup)]
    : [progress.project, progress.consent, hasClient(setup), isSignedIn(setup)]
  // The first gap decides, even if later steps are done: [true, false, true, true] gives index 1,
  // so step 2 of 5 is next. With no gap, indexOf gives -1 and the check comes next, as 4 + 1 = 5.
  const next = done.indexOf(false)
  return { next: (next < 0 ? done.length : next) + 1, total: done.length + 1 }
}

export function Steps({ setup }: { setup: GoogleSetupSnapshot }) {
  // The place is worked out once for the whole list, so two steps can't both claim to be next. The
  // key is the name of the component, not its position, so the last two steps keep their state
  // when the list changes between two and five steps. The names must therefore differ.
  const { next } = placeInSetup(setup)
  return (
    // biome-ignore lint/a11y/noRedundantRoles: without numbers it is no list for Safari
    <ol role="list" className="divide-y divide-line">
      {stepsOf(setup).map((SetupStep, at) => (
        <SetupStep key={SetupStep.name} setup={setup} number={at + 1} isNext={at + 1 === next} />
      ))}
    </ol>
  )
}

/**
 * With a single page, the main button first opens that page and, once progress.opened contains it,
 * turns into the one that marks the step as done.
 */
function ProjectStep(step: StepProps) {
  const { project: texts, openAgain } = STEP_TEXTS[step.setup.lang]
  return (
    <MarkedStep
      {...step}
      mark="project"
      texts={texts}
      pages={[{ page: 'project', open: texts.open, openAgain }]}
      instructions={[{ ...texts.name, values: [{ field: texts.name.field, value: NAME }] }, texts.create]}
    />
  )
}

/** Google's pages of the second step, in the order in which they are filled in. */
const CONSENT_PAGES = ['consent', 'branding', 'publish'] as const

function ConsentStep(step: StepProps) {
  // The site must be an absolute address without a slash at its end: new URL throws on a relative
  // one, and the paths of the privacy and terms pages are simply appended to it.
  const { lang, email, site } = step.setup
  const { consent: texts, openAgain } = STEP_TEXTS[lang]
  // Returns a list so that it can be spread into the values: without an email the row disappears,
  // and textOf picks the sentence that doesn't mention it. Both test the same email, so text and
  // values agree.
  const mail = (field: string) => (email ? [{ field, value: email }] : [])
  const textOf = (row: { text: string; textWithoutEmail: string }) =>
    email ? row.text : row.textWithoutEmail
  const { app, contact, links } = texts
  return (
    <MarkedStep
      {...step}
      mark="consent"
      texts={texts}
      pages={CONSENT_PAGES.map((page) => {
        // This step has several pages, so each link for opening one again carries the label of its
        // page. The project step has just one and uses the bare words.
        const open = texts.open[page]
        return { page, open, openAgain: `${open} · ${openAgain}` }
      })}
      instructions={[
        texts.begin,
        {
          title: app.title,
          text: textOf(app),
          values: [{ field: app.field, value: NAME }, ...mail(app.emailField)],
        },
        texts.audience,
        { title: contact.title, text: textOf(contact), values: mail(contact.field) },
        texts.agree,
        {
          ...links,
          values: [
            { field: links.home, value: site },
            { field: links.privacy, value: `${site}/privacy` },
            { field: links.terms, value: `${site}/terms` },
            { field: links.domain, value: new URL(site).hostname },
          ],
        },
        texts.publish,
      ]}
    />
  )
}

/**
 * The mark serves both as the key in progress that tells whether the step is done and as the
 * argument of the actions mark and unmark.
 */
interface MarkedStepProps extends StepProps {
  mark: 'project' | 'consent'
  texts: { title: string; hint: string }
  /** The pages of Google that the step needs, with the labels of their buttons. */
  pages: { page: GoogleSetupPage; open: string; openAgain: string }[]
  /**
   * MarkedStep doesn't read these itself. They reach Step with the number and isNext through the
   * rest of the props.
   */
  instructions: Instruction[]
}

/** A step on pages of Google that Ombrel can't see, so the user marks it as done. */
function MarkedStep({ setup, mark, texts, pages, ...step }: MarkedStepProps) {
  const { progress, lang } = setup
  const { done, redo } = STEP_TEXTS[lang]
  // Keeps the order of pages, not the order in which the user opened them.
  const opened = pages.filter(({ page }) => progress.opened.includes(page))
  // The first page not yet opened gets the main button and the second a plain one; a third stays
  // hidden until its turn. If only 'consent' was opened, next is 'branding' and after is
  // 'publish'. Once all are open, next is undefined and the main button marks the step as done.
  // Until then, marking is offered as a mere link, for a user who did the work some other way.
  const [next, after] = pages.filter((page) => !opened.includes(page))
  return (
    <Step
      {...step}
      title={texts.title}
      hint={texts.hint}
      language={lang}
      isDone={progress[mark]}
      redo={
        <SetupLink action="unmark" argument={mark}>
          {redo}
        </SetupLink>
      }
      primary={
        next ? (
          <SetupButton variant="primary" isPage action="open_console" argument={next.page}>
            {next.open}
          </SetupButton>
        ) : (
          <SetupButton variant="primary" action="mark" argument={mark}>
            {done}
          </SetupButton>
        )
      }
      others={
        <>
          {after && (
            <SetupButton isPage action="open_console" argument={after.page}>
              {after.open}
            </SetupButton>
          )}
          {opened.map(({ page, openAgain }) => (
            <SetupLink key={page} action="open_console" argument={page}>
              {openAgain}
            </SetupLink>
          ))}
          {next && (
            <SetupLink action="mark" argument={mark}>
              {done}
            </SetupLink>
          )}
        </>
      }
    />
  )
}

/**
 * The texts are spread into Step before the other props, so a prop written out below wins over a
 * text of the same name. Title and hint come from that spread.
 */
function ClientStep({ setup, ...place }: StepProps) {
  const { status, login, lang, watching } = setup
  const { client: texts } = STEP_TEXTS[lang]
  // Used twice: beside the main button while the step is open, and as the way to redo it later.
  // The latter is withheld while the user is signed in.
  const pick = <LinkButton onClick={() => void pickClient()}>{texts.pick}</LinkButton>
  return (
    <Step
      {...place}
      {...texts}
      language={lang}
      isDone={hasClient(setup)}
      redo={!status.signedIn && pick}
      primary={
        <SetupButton variant="primary" isPage action="open_console" argument="client">
          {texts.open}
        </SetupButton>
      }
      others={
        <>
          {pick}
          {watching && <span role="status">{texts.watching}</span>}
        </>
      }
      instructions={[
        texts.begin,
        texts.type,
        { ...texts.name, values: [{ field: texts.name.field, value: NAME }] },
        texts.download,
      ]}
    >
      <p role="alert" className="mt-2 text-pretty text-accent empty:hidden">
        {login.needsClient && login.error}
      </p>
    </Step>
  )
}

function SignInStep({ setup, ...place }: StepProps) {
  const { status, login, lang } = setup
  const { signIn: texts } = STEP_TEXTS[lang]
  // While the browser is awaited, the main button still runs 'login', only under another label,
  // and the place beside it goes to cancelling.
  const isWaiting = login.state === 'waiting'
  // An expired sign-in is not reported while a switch is pending or a new sign-in is under way,
  // since the message would then contradict what the user is doing.
  const expiry = status.expired && !status.switchPending && !isWaiting ? texts.expired : undefined
  // A failed attempt takes precedence over the expiry. If it brings no error text, nothing is
  // shown, and the expiry does not step in.
  const failure = login.state === 'failed' ? login.error : expiry
  // Testers are entered in the user's own Google project, so the button makes no sense with the
  // bundled client.
  const needsTesters = !isSimple(setup) && login.needsTesters
  return (
    <Step
      {...place}
      title={texts.title}
      hint={isSimple(setup) ? texts.simpleHint : texts.hint}
      language={lang}
      isDone={isSignedIn(setup)}
      news={`${login.state} ${failure}`}
      primary={
        <SetupButton variant="primary" isPage action="login" disabled={!status.clientReady}>
          {isWaiting ? texts.openAgain : texts.begin}
        </SetupButton>
      }
      others={
        isWaiting ? (
          <SetupLink action="login_cancel">{texts.cancel}</SetupLink>
        ) : (
          needsTesters && (
            <SetupButton isPage action="open_console" argument="testers">
              {texts.testers}
            </SetupButton>
          )
        )
      }
    >
      <p role="status" className="mt-2 text-pretty text-muted empty:hidden">
        {isWaiting && texts.waiting}
      </p>
      <p role="alert" className="mt-2 text-pretty text-accent empty:hidden">
        {failure}
      </p>
    </Step>
  )
}

function CheckStep({ setup, ...place }: StepProps) {
  const { lang, services, checks } = setup
  const { check: texts } = STEP_TEXTS[lang]
  // runSetup joins action and argument with a colon, and 'verify' has no argument, hence the colon
  // at the end. Without it this would never match.
  const isChecking = useSetup(({ running }) => running === 'verify:')
  // The first check starts by itself as soon as the earlier steps are done. Results that are
  // already there, good or bad, prevent this, and the user repeats the check with the button.
  const mustBegin = place.isNext && !checks
  // Depends on the boolean alone, so renewed snapshots don't start another check. If a check fails
  // without results, mustBegin stays true and the effect doesn't run again, which avoids an
  // endless loop. A panel opened anew during a check is covered by runSetup, which ignores an
  // action that is already running.
  useEffect(() => {
    if (mustBegin) void runSetup('verify')
  }, [mustBegin])
  return (
    <Step
      {...place}
      title={texts.title}
      hint={isSimple(setup) ? texts.simpleHint : texts.hint}
      language={lang}
      isDone={allServicesWork(setup)}
      news={JSON.stringify(checks)}
      primary={
        <SetupButton
          variant="primary"
          action="verify"
          busy={isChecking}
          icon={<RefreshCw size={13} aria-hidden />}
        >
          {isChecking ? texts.checking : texts.check}
        </SetupButton>
      }
    >
      {checks && (
        <ul className="mt-2.5 grid gap-1.5">
          {services.map((service) => (
            <CheckLine key={service} service={service} setup={setup} />
          ))}
        </ul>
      )}
    </Step>
  )
}

/**
 * Shows the result of one service with the remedy that fits its state. For 'api-off' that is an
 * explanation with the bundled client, or a button with the user's own if there is an enableUrl.
 * Missing rights or a lost sign-in lead to 'login'. Other states show just their word.
 */
function CheckLine({ service, setup }: { service: GoogleService; setup: GoogleSetupSnapshot }) {
  const { lang, checks } = setup
  const { check: texts } = STEP_TEXTS[lang]
  const check = checks?.[service]
  // The checks may lack a service that is listed, and such a service gets no line.
  if (!check) return null
  const { state, enableUrl } = check
  const isOk = state === 'ok'
  return (
    <li className="flex min-h-6 flex-wrap items-center gap-x-3 gap-y-1">
      <span className="w-18 text-ink">{SERVICE_LABELS[service]}</span>
      <span className={classes(isOk ? 'text-muted' : 'text-accent')}>
        {isOk && '✓ '}
        {CHECK_WORDS[lang][state]}
      </span>
      {state === 'api-off' && isSimple(setup) && <span className="text-muted">{texts.offAtOmbrel}</span>}
      {state === 'api-off' && !isSimple(setup) && enableUrl && (
        // Turning on a service takes a minute, so this doesn't wait for other actions.
        <Button
          size="sm"
          aria-label={`${texts.enable} ${SERVICE_LABELS[service]}`}
          onClick={() => void runSetup('open_url', enableUrl)}
        >
          {texts.enable}
        </Button>
      )}
      {['no-scope', 'expired', 'not-signed-in'].includes(state) && (
        <SetupButton size="sm" action="login">
          {texts.signInAgain}
        </SetupButton>
      )}
    </li>
  )
}
