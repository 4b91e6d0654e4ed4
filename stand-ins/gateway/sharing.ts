// The copies of pages and meetings that users share. The emails to the recipients are only shown on the page /mail. A
// recipient can open the copy with the link in the email, or find it in Ombrel after signing in with their address.

import { randomUUID } from 'node:crypto'
import { escapeHtml } from '../../src/shared/escape-html.ts'
import { domainOf, workDomainOf } from '../../src/shared/work-domain.ts'
import { listConversations } from '../conversations.ts'
import { MACHINE_LANGUAGE } from '../machine-language.ts'
import { html, json, type Routes } from '../serving.ts'
import type { Account } from '../tokens.ts'
import { signedIn } from './account.ts'
import { upper } from './answers/wording.ts'
import { invitation, leaveMail, notesMail } from './mails.ts'
import { page, renderMarkdown } from './pages.ts'
import type { HostedMemory, Share } from './state.ts'

const TEXTS = {
  en: {
    confirm: 'Confirm your address',
    why: 'Whoever shares this page wants to be sure that it reaches you.',
    email: 'E-mail',
    open: 'Open',
    wrong: 'The page was not shared with that address.',
    gone: 'This page isn’t shared any more',
    sharedBy: 'Shared by ',
  },
  zh: {
    confirm: '确认你的邮箱',
    why: '分享的人想确认是你本人收到。',
    email: '邮箱',
    open: '打开',
    wrong: '这个页面没有分享给这个邮箱。',
    gone: '这个页面已经停止分享',
    sharedBy: '分享人：',
  },
}
/**
 * Also the pages for recipients are in the language of this machine, whatever the language of the
 * shared copy.
 */
const texts = TEXTS[MACHINE_LANGUAGE]

const DAY_MS = 24 * 3_600_000

/**
 * There are three ways to a share. Its owner manages it under /v1/share, a recipient who has
 * signed in reads it under /v1/shared, and whoever has a link opens it under /shared without
 * signing in. All work on the same objects in the state, so a change by the owner is seen by the
 * readers at once.
 */
export function sharingRoutes(memory: HostedMemory): Routes {
  const { state, save } = memory
  // Shares that have expired are found too, so their owner can still change or end them. For
  // anybody else's share the result is the same as for an unknown id.
  const ownShare = (account: Account, id: string) =>
    state.shares.find((share) => share.id === id && share.owner === account.email)

  // Addresses are compared exactly. Those in `people` were put into lower case by `addresses`.
  const sharedWith = ({ email }: Account) =>
    state.shares.filter((share) => share.people.some((person) => person.email === email) && isOpen(share))

  // Each address gets a new entry with a new link and a mail. An earlier entry for the address is
  // replaced, so its old link stops working and its count of openings starts again at 0. The
  // entries of other people stay as they are. The caller has to save.
  function invite(share: Share, emails: string[], sender: string, host = ''): void {
    for (const email of emails) {
      const person = {
        email,
        sent_at: new Date().toISOString(),
        send_error: null,
        opened_at: null,
        open_count: 0,
        installed: false,
        link: `http://${host}/shared/${randomUUID()}`,
      }
      share.people = [...share.people.filter((one) => one.email !== email), person]
      // Once a share has notes for the email, later invitations send them too, and that mail has
      // no link. The link is still made and kept in the entry.
      const { notes_email: notes } = share
      const mail = notes ? notesMail(share, sender, notes) : invitation(share, sender, person.link)
      leaveMail(memory, email, ...mail)
    }
  }

  return {
    'POST /v1/share': signedIn((account, { fields, headers }) => {
      const recipients = addresses(fields.recipients)
      // The owner is never invited to their own share. Naming only oneself is an error, but an
      // empty list is not: it updates a copy that is already shared, without sending any mail.
      const others = recipients.filter((email) => email !== account.email)
      if (recipients.length > 0 && others.length === 0) {
        return json({ detail: 'name at least one person besides yourself' }, 400)
      }
      const key = String(fields.source_key)
      // An owner has one share for each source. Sharing it again changes that share and keeps its
      // id, so links sent earlier show the new content.
      const known = state.shares.find((one) => one.source_key === key && one.owner === account.email)
      if (!known && others.length === 0) return json({ detail: 'that is not shared with anybody' }, 404)
      const now = new Date().toISOString()
      const share: Share = known ?? { ...NOTHING, id: randomUUID(), owner: account.email, shared_at: now }
      const { kind, title, markdown, assets, message, require_verify, expires_days, email_notes } = fields
      // The content is replaced each time. The settings below only change if the request has them.
      Object.assign(share, { source_key: key, kind, title, markdown, assets, updated_at: now })
      if (typeof message === 'string') share.message = message
      if (typeof require_verify === 'boolean') share.require_verify = require_verify
      // There are three cases: a missing field leaves the end as it is, 0 or null removes it, and
      // 7 sets it to seven days from now.
      if (expires_days !== undefined) share.expires_at = expires_days ? inDays(Number(expires_days)) : null
      if (email_notes) share.notes_email = email_notes as Record<string, unknown>
      const sender = String(fields.sender_name || account.name || account.email)
      // Only the people named in this request get a mail. Those invited earlier keep their links
      // and hear nothing of the update.
      invite(share, others, sender, headers.host)
      // The sender was taken out of the recipients above, so their copy is sent separately. It
      // adds no entry to `people`.
      if (fields.copy_to_self && share.notes_email) {
        leaveMail(memory, account.email, ...notesMail(share, sender, share.notes_email))
      }
      // A known share was changed in place and is in the list already. Adding it again would make
      // it appear twice.
      if (!known) state.shares.push(share)
      save()
      return json(asSender(share))
    }),
    'POST /v1/share/([^/]+)/grants': signedIn((account, { fields, headers }, id = '') => {
      const share = ownShare(account, id)
      if (!share) return json({ detail: 'that is not shared any more' }, 404)
      const removed = addresses(fields.remove)
      // Without the entry, the person's link and their access in Ombrel both end. Removing comes
      // before resending, so an address in both lists ends up invited, with a new link.
      share.people = share.people.filter(({ email }) => !removed.includes(email))
      invite(share, addresses(fields.resend), account.name || account.email, headers.host)
      save()
      return json(asSender(share))
    }),
    'DELETE /v1/share/([^/]+)': signedIn((account, _request, id = '') => {
      const share = ownShare(account, id)
      if (!share) return json({ detail: 'that is not shared any more' }, 404)
      state.shares = state.shares.filter((one) => one !== share)
      save()
      return json({ ok: true })
    }),

    'GET /v1/share/people': signedIn((account, { query }) => {
      const sought = (query.get('q') ?? '').toLowerCase()
      // An empty search matches everybody.
      const items = colleaguesOf(account).filter(({ name, email }) =>
        `${name} ${email}`.toLowerCase().includes(sought),
      )
      return json({ org: companyOf(account), items })
    }),
    'GET /v1/share/discoverable': signedIn((account) =>
      json({ org: companyOf(account), on: !state.hidden.includes(account.userId) }),
    ),
    'POST /v1/share/discoverable': signedIn((account, { fields }) => {
      // The list has the users who have switched this off, so it is on for anyone who has never
      // chosen. Taking the id out first keeps it from being listed twice.
      const others = state.hidden.filter((userId) => userId !== account.userId)
      state.hidden = fields.on ? others : [...others, account.userId]
      save()
      return json({ org: companyOf(account), on: Boolean(fields.on) })
    }),

    'GET /v1/shared': signedIn((account) => {
      const shares = sharedWith(account)
      // Only the application asks for this list, so this person has Ombrel.
      for (const person of shares.flatMap(({ people }) => people)) {
        // This is the entry in the state itself, so the owner sees the mark the next time they get
        // the share.
        if (person.email === account.email) person.installed = true
      }
      // The text and the pictures are left out here. The next route gives them for a single share.
      const items = shares.map(({ id, owner, title, updated_at }) => ({
        id,
        owner_email: owner,
        title,
        updated_at,
      }))
      return json({ items })
    }),
    'GET /v1/shared/([^/]+)': signedIn((account, _request, id) => {
      // Searching only what is open to this user gives the same 404 for an expired share, a
      // removed person and an unknown id.
      const share = sharedWith(account).find((one) => one.id === id)
      if (!share) return json({ detail: 'that is not shared with you' }, 404)
      const { owner, title, kind, shared_at, updated_at, markdown, assets } = share
      return json({ id, owner_email: owner, title, kind, shared_at, updated_at, markdown, assets })
    }),
    'GET /shared/([^/]+)': ({ query }, token = '') => {
      // The slash makes sure that the whole last part of the link is compared, so the end of a
      // token isn't enough.
      const ends = (share: Share) => share.people.find(({ link }) => link.endsWith(`/${token}`))
      const share = state.shares.find((one) => isOpen(one) && ends(one))
      const person = share && ends(share)
      if (!person) return html(page(texts.gone, `<h1>${texts.gone}</h1>`), 404)
      // Put into the same form as the stored addresses, so that capitals and spaces around it
      // don't matter.
      const address = query.get('email')?.trim().toLowerCase()
      if (share.require_verify && address !== person.email) {
        // On the first visit no address has been given yet, so the form appears without a
        // complaint.
        const problem = address ? texts.wrong : ''
        return html(page(texts.confirm, `${CONFIRM}<p class="problem" role="alert">${problem}</p>`))
      }
      // Reached only after the address is confirmed, if that is required, so the form alone
      // doesn't count as opening. The time is that of the latest opening.
      person.opened_at = new Date().toISOString()
      person.open_count++
      save()
      return html(page(share.title, sharedCopy(share), { width: 620 }))
    },
  }
}

/**
 * A share without an end stays open. At the exact moment of its end it is already closed.
 */
const isOpen = ({ expires_at }: Share) => !expires_at || Date.parse(expires_at) > Date.now()

/**
 * The form has no action or method, so the browser loads the same link again with `?email=` added,
 * which the route reads.
 */
const CONFIRM = `<h1>${texts.confirm}</h1>
  <p>${texts.why}</p>
  <form><label>${texts.email} <input name="email" type="email" autocomplete="email" required></label><button>${texts.open}</button></form>`

/** The HTML of a shared copy, as its readers see it. */
function sharedCopy({ title, owner, message, markdown, assets }: Share): string {
  // The first heading is removed, since it is the title, which is shown above.
  const text = renderMarkdown(markdown.replace(/^#[ \t]+.*\n*/, ''), assets)
  // An empty message leaves no empty quotation on the page.
  const note = message && `<blockquote><p>${escapeHtml(message)}</p></blockquote>`
  return `<h1>${escapeHtml(title)}</h1><p>${texts.sharedBy}${escapeHtml(owner)}</p>${note}${text}`
}

/**
 * The values a new share starts with. Spreading this copies only the references to the two arrays,
 * so all new shares begin with the same ones. They must be replaced, as `invite` does with
 * `people`, and never changed in place.
 */
const NOTHING = {
  source_key: '',
  kind: '',
  title: '',
  markdown: '',
  assets: [],
  message: '',
  require_verify: false,
  expires_at: null,
  notes_email: false as const,
  updated_at: '',
  people: [],
}

/** A share in the form that the user who shares gets it. */
function asSender({ owner, markdown, assets, shared_at, ...share }: Share) {
  // The sender gets the entries in `people` with their links, but not the text or the pictures. Of
  // the notes for the email they only learn whether there are any.
  return {
    ...share,
    notes_email: Boolean(share.notes_email),
    recipients: share.people.map(({ email }) => email),
  }
}

/**
 * Anything but a list counts as no addresses, and empty ones are dropped. Duplicates stay.
 */
function addresses(value: unknown): string[] {
  return Array.isArray(value) ? value.map((email) => String(email).trim().toLowerCase()).filter(Boolean) : []
}

/**
 * With 7 days, 604,800,000 ms are added to the present time. The result has the form that isOpen
 * parses.
 */
function inDays(days: number): string {
  return new Date(Date.now() + days * DAY_MS).toISOString()
}

/** The user's colleagues: the people of the sample conversations, if the user has signed in with an address of their company. */
function colleaguesOf(account: Account): { name: string; email: string }[] {
  const people = listConversations().flatMap((one) => one.people)
  // Somebody who takes part in several conversations appears once, with the name from the last of
  // them.
  const byEmail = new Map(people.map(({ name, email }) => [email, { name, email }]))
  return [...byEmail.values()].filter(({ email }) => email && domainOf(email) === domainOf(account.email))
}

function companyOf({ email }: Account): string | null {
  // The name is the part before the first dot, such as "yard" of "yard.example". Without a work
  // domain there is no company, and the result is null.
  const [name] = workDomainOf(email)?.split('.') ?? []
  return name ? upper(name) : null
}
