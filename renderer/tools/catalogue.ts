// The tools of other services that the assistant can use, in the order in which they are shown.

import { GOOGLE_SERVICES, type GoogleService } from '../../src/shared/google-services.ts'
import calendar from './pictures/calendar.svg'

export interface ToolEntry {
  name: string
  /** The name under which the vault stores the tool's credential. Several tools may share one. */
  vaultProvider?: string
  /** Set for the tools of Google Workspace, which have their own sign-in instead. */
  engine?: 'gws'
  service?: GoogleService
  /** The address of the tool's picture. */
  logo?: string
}

export const TOOLS: readonly ToolEntry[] = [
  { name: GOOGLE_SERVICES.calendar, engine: 'gws', service: 'calendar' },
  { name: GOOGLE_SERVICES.docs, engine: 'gws', service: 'docs' },
  { name: GOOGLE_SERVICES.sheets, engine: 'gws', service: 'sheets' },
  { name: GOOGLE_SERVICES.drive, engine: 'gws', service: 'drive' },
  { name: GOOGLE_SERVICES.gmail, engine: 'gws', service: 'gmail' },
  { name: 'Notion', vaultProvider: 'notion' },
  { name: 'Airtable', vaultProvider: 'airtable' },
  { name: 'Asana', vaultProvider: 'asana' },
  { name: 'Wrike', vaultProvider: 'wrike' },
  { name: 'Confluence', vaultProvider: 'confluence' },
  { name: 'SharePoint', vaultProvider: 'microsoft-teams' },
  { name: 'Outlook', vaultProvider: 'outlook' },
  { name: 'Cal.com', vaultProvider: 'cal' },
  { name: 'Jira', vaultProvider: 'jira' },
  { name: 'Dropbox', vaultProvider: 'dropbox' },
  { name: 'Zoom', vaultProvider: 'zoom' },
  { name: 'ClickUp', vaultProvider: 'clickup' },
  { name: 'monday.com', vaultProvider: 'monday' },
  { name: 'Calendly', vaultProvider: 'calendly' },
  { name: 'Intercom', vaultProvider: 'intercom' },
  { name: 'Mercury', vaultProvider: 'mercury' },
  { name: 'Ramp', vaultProvider: 'ramp' },
  { name: 'Mixpanel', vaultProvider: 'mixpanel' },
  { name: 'Apple Calendar', vaultProvider: 'apple-calendar', logo: calendar },
  { name: 'Apple Reminders', vaultProvider: 'apple-reminders' },
  { name: 'Tech Radar Search', vaultProvider: 'firecrawl' },
  { name: 'Hacker News', vaultProvider: 'hackernews' },
  { name: 'Wikipedia', vaultProvider: 'wikipedia' },
  { name: 'Loom', vaultProvider: 'loom' },
  { name: 'Attio', vaultProvider: 'attio' },
  { name: 'Replicate', vaultProvider: 'replicate' },
  { name: 'Trello', vaultProvider: 'trello' },
  { name: 'Mailchimp', vaultProvider: 'mailchimp' },
  { name: 'Datadog', vaultProvider: 'datadog' },
  { name: 'Obsidian', vaultProvider: 'obsidian' },
  { name: 'GitHub', vaultProvider: 'github' },
  { name: 'Linear', vaultProvider: 'linear' },
  { name: 'Vercel', vaultProvider: 'vercel' },
  { name: 'Supabase', vaultProvider: 'supabase' },
  { name: 'Figma', vaultProvider: 'figma' },
  { name: 'Firecrawl', vaultProvider: 'firecrawl' },
  { name: 'n8n', vaultProvider: 'n8n' },
  { name: 'GitLab', vaultProvider: 'gitlab' },
  { name: 'Sentry', vaultProvider: 'sentry' },
  { name: 'Cloudflare', vaultProvider: 'cloudflare' },
  { name: 'PostHog', vaultProvider: 'posthog' },
  { name: 'PagerDuty', vaultProvider: 'pagerduty' },
  { name: 'Slack', vaultProvider: 'slack' },
  { name: 'Telegram', vaultProvider: 'telegram' },
  { name: 'Discord', vaultProvider: 'discord' },
  { name: 'Twilio', vaultProvider: 'twilio' },
  { name: 'SendGrid', vaultProvider: 'sendgrid' },
  { name: 'Resend', vaultProvider: 'resend' },
  { name: 'Reddit', vaultProvider: 'reddit' },
  { name: 'Perplexity', vaultProvider: 'perplexity' },
  { name: 'X Search', vaultProvider: 'xai' },
  { name: 'Reddit Search', vaultProvider: 'firecrawl' },
  { name: 'Tavily', vaultProvider: 'tavily' },
  { name: 'SerpApi', vaultProvider: 'serpapi' },
  { name: 'ElevenLabs', vaultProvider: 'elevenlabs' },
  { name: 'Seedream', vaultProvider: 'seedream' },
  { name: 'Gamma', vaultProvider: 'gamma' },
  { name: 'HubSpot', vaultProvider: 'hubspot' },
  { name: 'Shopify', vaultProvider: 'shopify' },
  { name: 'Stripe', vaultProvider: 'stripe' },
  { name: 'Zendesk', vaultProvider: 'zendesk' },
]
