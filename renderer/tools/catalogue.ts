// The tools that the assistant can use, in the order in which they are shown. The sidebar loads this file soon after each start, so
// the forms for their keys are in a file of their own.

import { GOOGLE_SERVICES, type GoogleService } from '../../src/shared/google-services.ts'

export type ToolCategory = 'productivity' | 'communication' | 'dev' | 'ai' | 'business'

export interface ToolEntry {
  /** Also the id of the skill with which the local service offers this tool. */
  id: string
  name: string
  /** What the tool lets the assistant do, in one sentence. */
  description: string
  category: ToolCategory
  /** The name under which the vault stores the tool's credential. Several tools may share one. */
  vaultProvider?: string
  /** The tool is connected by signing in with the browser. Without this, it needs a key. */
  authType?: 'oauth2'
  /** Set for the tools of Google Workspace, which share a sign-in of their own. */
  service?: GoogleService
  /** The tool always works, and needs no connection. */
  isBuiltIn?: true
  /** The tool's name in the usage that the gateway reports. */
  meter?: string
  /** The address of the tool's picture. */
  logo?: string
}

const PICTURES = import.meta.glob<string>('./pictures/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

const ENTRIES: Omit<ToolEntry, 'logo'>[] = [
  {
    id: 'note-taker',
    name: 'Ombrel Notetaker',
    description: 'Live meeting transcription, notes and a summary when it ends.',
    category: 'ai',
    isBuiltIn: true,
    meter: 'ombrel-note',
  },
  {
    id: 'wiki',
    name: 'Ombrel Wiki',
    description: 'Persistent, agent-maintained knowledge base.',
    category: 'productivity',
    isBuiltIn: true,
    meter: 'ombrel-wiki',
  },
  {
    id: 'google-calendar',
    name: GOOGLE_SERVICES.calendar,
    description: "Today's and upcoming events, and new events when you ask.",
    category: 'productivity',
    service: 'calendar',
  },
  {
    id: 'google-docs',
    name: GOOGLE_SERVICES.docs,
    description: 'Read a Doc in full, create and write Docs.',
    category: 'productivity',
    service: 'docs',
  },
  {
    id: 'google-sheets',
    name: GOOGLE_SERVICES.sheets,
    description: 'Read tabs and append rows to spreadsheets you name.',
    category: 'productivity',
    service: 'sheets',
  },
  {
    id: 'google-drive',
    name: GOOGLE_SERVICES.drive,
    description:
      'Upload files and read what Ombrel created. Searching all of your Drive needs your own Google project.',
    category: 'productivity',
    service: 'drive',
  },
  {
    id: 'gmail',
    name: GOOGLE_SERVICES.gmail,
    description:
      'Read, triage, send and reply. Needs the Advanced mode of the Google setup (your own Google project) — Ombrel never deletes or archives mail.',
    category: 'communication',
    service: 'gmail',
  },
  {
    id: 'notion',
    name: 'Notion',
    description: 'Search your workspace, read pages and databases, and write new ones.',
    category: 'productivity',
    vaultProvider: 'notion',
    authType: 'oauth2',
  },
  {
    id: 'airtable',
    name: 'Airtable',
    description: 'Read, add and update the records of your bases.',
    category: 'productivity',
    vaultProvider: 'airtable',
  },
  {
    id: 'asana',
    name: 'Asana',
    description: 'Look up projects, and create and update tasks.',
    category: 'productivity',
    vaultProvider: 'asana',
  },
  {
    id: 'wrike',
    name: 'Wrike',
    description: 'Look up folders and projects, and create and update tasks.',
    category: 'productivity',
    vaultProvider: 'wrike',
  },
  {
    id: 'confluence',
    name: 'Confluence',
    description: 'Search spaces, and read and write their pages.',
    category: 'productivity',
    vaultProvider: 'confluence',
  },
  {
    id: 'sharepoint',
    name: 'SharePoint',
    description: 'Access files and lists in SharePoint sites.',
    category: 'productivity',
    vaultProvider: 'microsoft-teams',
  },
  {
    id: 'outlook',
    name: 'Outlook',
    description: 'Read, search and send the mail of your Outlook account.',
    category: 'productivity',
    vaultProvider: 'outlook',
  },
  {
    id: 'cal',
    name: 'Cal.com',
    description: 'See your bookings and event types, and find free times.',
    category: 'productivity',
    vaultProvider: 'cal',
  },
  {
    id: 'jira',
    name: 'Jira',
    description: 'Search issues, and create, comment on and update them.',
    category: 'productivity',
    vaultProvider: 'jira',
  },
  {
    id: 'dropbox',
    name: 'Dropbox',
    description: 'Find, read and upload files.',
    category: 'productivity',
    vaultProvider: 'dropbox',
  },
  {
    id: 'zoom',
    name: 'Zoom',
    description: 'See, schedule and change your Zoom meetings.',
    category: 'communication',
    vaultProvider: 'zoom',
  },
  {
    id: 'clickup',
    name: 'ClickUp',
    description: 'Look up spaces and lists, and create and update tasks.',
    category: 'productivity',
    vaultProvider: 'clickup',
  },
  {
    id: 'monday',
    name: 'monday.com',
    description: 'Read boards, and add and update their items.',
    category: 'productivity',
    vaultProvider: 'monday',
  },
  {
    id: 'calendly',
    name: 'Calendly',
    description: 'See your scheduled events and the links with which people book you.',
    category: 'productivity',
    vaultProvider: 'calendly',
  },
  {
    id: 'intercom',
    name: 'Intercom',
    description: 'Look up contacts, and read and answer conversations.',
    category: 'communication',
    vaultProvider: 'intercom',
  },
  {
    id: 'mercury',
    name: 'Mercury',
    description: 'See the balances and transactions of your business accounts.',
    category: 'business',
    vaultProvider: 'mercury',
  },
  {
    id: 'ramp',
    name: 'Ramp',
    description: 'See card transactions, reimbursements and who spent what.',
    category: 'business',
    vaultProvider: 'ramp',
  },
  {
    id: 'mixpanel',
    name: 'Mixpanel',
    description: 'Ask about events, funnels and retention of your product.',
    category: 'ai',
    vaultProvider: 'mixpanel',
  },
  {
    id: 'apple-calendar',
    name: 'Apple Calendar',
    description: 'Read and write events in the macOS Calendar app — local, no API key, macOS only.',
    category: 'productivity',
    vaultProvider: 'apple-calendar',
    isBuiltIn: true,
  },
  {
    id: 'apple-reminders',
    name: 'Apple Reminders',
    description: 'Read and write reminders in the macOS Reminders app — local, no API key, macOS only.',
    category: 'productivity',
    vaultProvider: 'apple-reminders',
    isBuiltIn: true,
  },
  {
    id: 'tech-radar-search',
    name: 'Tech Radar Search',
    description:
      "What's trending in tech right now — one call across HN, GitHub trending, arXiv, Reddit tech subs, YC & crowdfunding.",
    category: 'ai',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'hackernews',
    name: 'Hacker News',
    description: 'Read top / new / best / ask / show / job stories, items, and full-text search. No auth.',
    category: 'ai',
    vaultProvider: 'hackernews',
    isBuiltIn: true,
  },
  {
    id: 'wikipedia',
    name: 'Wikipedia',
    description: 'Search articles + fetch summaries / sections / images / categories. Multilingual; no auth.',
    category: 'ai',
    vaultProvider: 'wikipedia',
    isBuiltIn: true,
  },
  {
    id: 'loom',
    name: 'Loom',
    description: 'Find your recordings and read their transcripts.',
    category: 'communication',
    vaultProvider: 'loom',
  },
  {
    id: 'attio',
    name: 'Attio',
    description: 'Look up people, companies and deals, and keep their records up to date.',
    category: 'business',
    vaultProvider: 'attio',
  },
  {
    id: 'replicate',
    name: 'Replicate',
    description: 'Run open models for pictures, sound and text.',
    category: 'ai',
    vaultProvider: 'replicate',
  },
  {
    id: 'trello',
    name: 'Trello',
    description: 'Read boards, and add, move and update cards.',
    category: 'productivity',
    vaultProvider: 'trello',
  },
  {
    id: 'mailchimp',
    name: 'Mailchimp',
    description: 'See audiences and campaigns, and how they did.',
    category: 'communication',
    vaultProvider: 'mailchimp',
  },
  {
    id: 'datadog',
    name: 'Datadog',
    description: 'Search logs and metrics, and see which monitors have raised an alarm.',
    category: 'dev',
    vaultProvider: 'datadog',
  },
  {
    id: 'obsidian',
    name: 'Obsidian',
    description: 'Read, search, and edit notes in your local vault.',
    category: 'productivity',
    vaultProvider: 'obsidian',
  },
  {
    id: 'github',
    name: 'GitHub',
    description: 'Search code, and read and write issues and pull requests.',
    category: 'dev',
    vaultProvider: 'github',
    authType: 'oauth2',
  },
  {
    id: 'linear',
    name: 'Linear',
    description: 'Search issues and projects, and create and update issues.',
    category: 'dev',
    vaultProvider: 'linear',
  },
  {
    id: 'vercel',
    name: 'Vercel',
    description: 'See projects and deployments, and why a build has failed.',
    category: 'dev',
    vaultProvider: 'vercel',
  },
  {
    id: 'supabase',
    name: 'Supabase',
    description: 'Read and write the tables of your project.',
    category: 'dev',
    vaultProvider: 'supabase',
  },
  {
    id: 'figma',
    name: 'Figma',
    description: 'Read files and their comments, and export frames as pictures.',
    category: 'dev',
    vaultProvider: 'figma',
  },
  {
    id: 'firecrawl',
    name: 'Firecrawl',
    description: 'Crawl sites and extract clean structured data.',
    category: 'dev',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'n8n',
    name: 'n8n',
    description: 'See your workflows and their runs, and start one.',
    category: 'dev',
    vaultProvider: 'n8n',
  },
  {
    id: 'gitlab',
    name: 'GitLab',
    description: 'Read projects, issues and merge requests, and create new ones.',
    category: 'dev',
    vaultProvider: 'gitlab',
  },
  {
    id: 'sentry',
    name: 'Sentry',
    description: 'Look up errors, how often they happen and where they come from.',
    category: 'dev',
    vaultProvider: 'sentry',
  },
  {
    id: 'cloudflare',
    name: 'Cloudflare',
    description: 'See zones, DNS records and Workers.',
    category: 'dev',
    vaultProvider: 'cloudflare',
  },
  {
    id: 'posthog',
    name: 'PostHog',
    description: 'Ask about events, trends and feature flags of your product.',
    category: 'dev',
    vaultProvider: 'posthog',
  },
  {
    id: 'pagerduty',
    name: 'PagerDuty',
    description: 'See open incidents and who is on call.',
    category: 'dev',
    vaultProvider: 'pagerduty',
  },
  {
    id: 'slack',
    name: 'Slack',
    description: 'Search channels, read threads and send messages.',
    category: 'communication',
    vaultProvider: 'slack',
    authType: 'oauth2',
  },
  {
    id: 'telegram',
    name: 'Telegram',
    description: 'Send messages as your bot, and read what it was sent.',
    category: 'communication',
    vaultProvider: 'telegram',
  },
  {
    id: 'discord',
    name: 'Discord',
    description: 'Read channels and send messages as your bot.',
    category: 'communication',
    vaultProvider: 'discord',
  },
  {
    id: 'twilio',
    name: 'Twilio',
    description: 'Send text messages and look up calls.',
    category: 'communication',
    vaultProvider: 'twilio',
  },
  {
    id: 'sendgrid',
    name: 'SendGrid',
    description: 'Send e-mails and see whether they have arrived.',
    category: 'communication',
    vaultProvider: 'sendgrid',
  },
  {
    id: 'resend',
    name: 'Resend',
    description: 'Send e-mails from your own domain.',
    category: 'communication',
    vaultProvider: 'resend',
  },
  {
    id: 'reddit',
    name: 'Reddit',
    description: 'Read subreddits, posts and comments.',
    category: 'communication',
    vaultProvider: 'reddit',
  },
  {
    id: 'perplexity',
    name: 'Perplexity',
    description: 'Answers from the web, with their sources.',
    category: 'ai',
    vaultProvider: 'perplexity',
  },
  {
    id: 'x-search',
    name: 'X Search',
    description: 'Search and research X (Twitter) — Grok grounded in live posts with citations.',
    category: 'ai',
    vaultProvider: 'xai',
  },
  {
    id: 'reddit-search',
    name: 'Reddit Search',
    description: 'Search Reddit discussions — what people are saying about a topic, with thread URLs.',
    category: 'ai',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'tavily',
    name: 'Tavily',
    description: 'Search the web and read the pages that it finds.',
    category: 'ai',
    vaultProvider: 'tavily',
  },
  {
    id: 'serpapi',
    name: 'SerpApi',
    description: 'Results of Google and other search engines.',
    category: 'ai',
    vaultProvider: 'serpapi',
  },
  {
    id: 'elevenlabs',
    name: 'ElevenLabs',
    description: 'Turn text into natural speech.',
    category: 'ai',
    vaultProvider: 'elevenlabs',
  },
  {
    id: 'seedream',
    name: 'Seedream',
    description: 'Make and edit pictures from a description.',
    category: 'ai',
    vaultProvider: 'seedream',
  },
  {
    id: 'gamma',
    name: 'Gamma',
    description: 'Make presentations, documents and web pages from a text.',
    category: 'ai',
    vaultProvider: 'gamma',
  },
  {
    id: 'hubspot',
    name: 'HubSpot',
    description: 'Look up contacts, companies and deals, and keep them up to date.',
    category: 'business',
    vaultProvider: 'hubspot',
  },
  {
    id: 'shopify',
    name: 'Shopify',
    description: 'See orders, products and customers of your store.',
    category: 'business',
    vaultProvider: 'shopify',
  },
  {
    id: 'stripe',
    name: 'Stripe',
    description: 'Look up payments, customers, invoices and subscriptions.',
    category: 'business',
    vaultProvider: 'stripe',
  },
  {
    id: 'zendesk',
    name: 'Zendesk',
    description: 'Search tickets, and read, answer and update them.',
    category: 'business',
    vaultProvider: 'zendesk',
  },
]

export const TOOLS: readonly ToolEntry[] = ENTRIES.map((tool) => ({
  ...tool,
  logo: PICTURES[`./pictures/${tool.id}.svg`],
}))
