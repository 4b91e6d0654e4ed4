// Writes the pictures in renderer/tools/pictures and renderer/tools/ai-apps/pictures: npx node scripts/draw-logos.ts
// They come from the package `simple-icons` and are stored here, so that no outside service learns which tools the user looks at.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import * as icons from 'simple-icons'

/** The logos by the tool's id in the catalogue. For the other tools, the package has none, or one that is too small to read. */
const LOGOS: Record<string, icons.SimpleIcon> = {
  'google-calendar': icons.siGooglecalendar,
  'google-docs': icons.siGoogledocs,
  'google-sheets': icons.siGooglesheets,
  'google-drive': icons.siGoogledrive,
  gmail: icons.siGmail,
  notion: icons.siNotion,
  airtable: icons.siAirtable,
  asana: icons.siAsana,
  confluence: icons.siConfluence,
  jira: icons.siJira,
  dropbox: icons.siDropbox,
  zoom: icons.siZoom,
  clickup: icons.siClickup,
  calendly: icons.siCalendly,
  intercom: icons.siIntercom,
  mixpanel: icons.siMixpanel,
  'apple-calendar': icons.siApple,
  'apple-reminders': icons.siApple,
  'tech-radar-search': icons.siGithubsponsors,
  hackernews: icons.siYcombinator,
  wikipedia: icons.siWikipedia,
  loom: icons.siLoom,
  replicate: icons.siReplicate,
  trello: icons.siTrello,
  mailchimp: icons.siMailchimp,
  datadog: icons.siDatadog,
  obsidian: icons.siObsidian,
  github: icons.siGithub,
  linear: icons.siLinear,
  vercel: icons.siVercel,
  supabase: icons.siSupabase,
  figma: icons.siFigma,
  n8n: icons.siN8n,
  gitlab: icons.siGitlab,
  sentry: icons.siSentry,
  cloudflare: icons.siCloudflare,
  posthog: icons.siPosthog,
  pagerduty: icons.siPagerduty,
  telegram: icons.siTelegram,
  discord: icons.siDiscord,
  resend: icons.siResend,
  reddit: icons.siReddit,
  perplexity: icons.siPerplexity,
  'x-search': icons.siX,
  'reddit-search': icons.siReddit,
  elevenlabs: icons.siElevenlabs,
  seedream: icons.siBytedance,
  hubspot: icons.siHubspot,
  shopify: icons.siShopify,
  stripe: icons.siStripe,
  zendesk: icons.siZendesk,
}

/** The logos of AI applications, by their ids. */
const APP_LOGOS: Record<string, icons.SimpleIcon> = {
  'claude-desktop': icons.siClaude,
  'claude-code': icons.siClaudecode,
  cursor: icons.siCursor,
  grok: icons.siX,
  windsurf: icons.siWindsurf,
  cline: icons.siCline,
  zed: icons.siZedindustries,
}

/** What lies under a logo whose inside is white on every card. */
const GROUNDS: Record<string, string> = { 'google-calendar': '<path fill="#fff" d="M5 5h14v14H5z"/>' }

const LIGHT_CARD = 0xffffff
const DARK_CARD = 0x2a2621
/** The least contrast at which a shape is easy to see. */
const LEAST_CONTRAST = 3

const channels = (color: number) => [color >> 16, (color >> 8) & 255, color & 255]

function luminance(color: number): number {
  const [red = 0, green = 0, blue = 0] = channels(color).map((channel) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function contrast(one: number, other: number): number {
  const [lighter = 0, darker = 0] = [luminance(one), luminance(other)].sort((a, b) => b - a)
  return (lighter + 0.05) / (darker + 0.05)
}

/** Moves the colour towards black or white until it can be seen on the card. Black logos are white on a dark card. */
function visibleOn(card: number, color: number): string {
  const isGrey = Math.max(...channels(color)) - Math.min(...channels(color)) < 24
  if (isGrey && card === DARK_CARD) return '#f1ede6'
  const end = card === LIGHT_CARD ? 0 : 255
  let seen = color
  for (let share = 0; contrast(seen, card) < LEAST_CONTRAST; share += 0.05) {
    const mixed = channels(color).map((channel) => Math.round(channel + (end - channel) * share))
    seen = mixed.reduce((all, channel) => all * 256 + channel, 0)
  }
  return `#${seen.toString(16).padStart(6, '0')}`
}

function draw(logos: Record<string, icons.SimpleIcon>, ...folders: string[]): void {
  const folder = join(import.meta.dirname, '..', 'renderer', 'tools', ...folders)
  mkdirSync(folder, { recursive: true })
  for (const [id, { title, hex, path }] of Object.entries(logos)) {
    const color = Number.parseInt(hex, 16)
    const light = visibleOn(LIGHT_CARD, color)
    const dark = visibleOn(DARK_CARD, color)
    // The page asks for "…svg#dark" on a dark card. Safari doesn't tell the picture itself that it is on one.
    const inDark = `<style>:target{fill:${dark}}</style>`
    const ground = GROUNDS[id] ?? ''
    const drawing = `<title>${title}</title>${inDark}${ground}<path id="dark" fill="${light}" d="${path}"/>`
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${drawing}</svg>\n`
    writeFileSync(join(folder, `${id}.svg`), picture)
  }
}

draw(LOGOS, 'pictures')
draw(APP_LOGOS, 'ai-apps', 'pictures')
