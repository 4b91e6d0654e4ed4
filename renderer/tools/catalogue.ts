// The tools that the assistant can use, in the order in which they are shown. The sidebar loads this file soon after each start, so
// the forms for their keys are in a file of their own.

import { GOOGLE_SERVICES, type GoogleService } from '../../src/shared/google-services.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { isMac } from '../ui/machine.ts'

/**
 * These are keys, not texts to be shown. Each tool has exactly one, and it is set by hand, since
 * it doesn't follow from the kind of service: Gmail is under 'communication', but Outlook under
 * 'productivity'. The entries are checked against this type, so a misspelt category doesn't
 * compile.
 */
export type ToolCategory = 'productivity' | 'communication' | 'dev' | 'ai' | 'business'

/**
 * How a tool is connected follows from several fields together, and their order matters.
 * `isBuiltIn` comes first: such a tool needs no connection even if it has a `vaultProvider`, as
 * Hacker News and Wikipedia do. Next is `service`, whose tools have neither `vaultProvider` nor
 * `authType` because they use the shared Google sign-in. Only for the rest does `authType` decide
 * between the browser, as for Notion, GitHub and Slack, and a key, as for Airtable. So a missing
 * `authType` alone doesn't mean that a key is needed.
 */
export interface ToolEntry {
  /** Also the id of the skill with which the local service offers this tool. */
  id: string
  /**
   * One string for both languages, unlike the description, as these are the names of products.
   * Those of the Google tools come from `GOOGLE_SERVICES`, so a change there shows up here as
   * well.
   */
  name: string
  /** What the tool lets the assistant do, in one sentence. */
  description: Texts
  /**
   * Says nothing about the position in the list, which isn't sorted by category: Obsidian, for
   * example, stands between Datadog and GitHub, which are both under 'dev'. Code that shows the
   * tools in groups has to collect each group from the whole list, and can't rely on a group
   * ending where the category changes.
   */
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

/**
 * Vite replaces this call at build time with an object that maps each path, such as
 * './pictures/notion.svg' for a file of that name, to the address of the file. The pattern has to
 * be a literal for that. A new picture needs no import, but its file name must be the tool's id,
 * or it is never found. `eager` makes the addresses available at once, which `TOOLS` needs because
 * it is built while the module loads. With `no-inline`, even small pictures stay files instead of
 * becoming part of the script.
 */
const PICTURES = import.meta.glob<string>('./pictures/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/**
 * The order here is the order of `TOOLS`, so moving an entry moves the tool. An id has to be
 * unique, and changing one has effects elsewhere: it finds the picture and the site, and the
 * prefix 'apple-' hides a tool outside macOS. `vaultProvider` needn't equal the id, nor be unique.
 * Tech Radar Search, Reddit Search and Firecrawl all name 'firecrawl', so one stored credential
 * serves the three, and SharePoint names 'microsoft-teams'. `logo` is left out of the type because
 * it is worked out below and shouldn't be written by hand.
 */
const ENTRIES: Omit<ToolEntry, 'logo'>[] = [
  {
    id: 'note-taker',
    name: 'Ombrel Notetaker',
    description: {
      en: 'Live meeting transcription, notes and a summary when it ends.',
      zh: '会议实时转写，记笔记，结束后写好纪要。',
    },
    category: 'ai',
    isBuiltIn: true,
    meter: 'ombrel-note',
  },
  {
    id: 'wiki',
    name: 'Ombrel Wiki',
    description: {
      en: 'Persistent, agent-maintained knowledge base.',
      zh: '长期积累的知识库，由 agent 维护。',
    },
    category: 'productivity',
    isBuiltIn: true,
    meter: 'ombrel-wiki',
  },
  {
    id: 'google-calendar',
    name: GOOGLE_SERVICES.calendar,
    description: {
      en: "Today's and upcoming events, and new events when you ask.",
      zh: '查看今天和接下来的日程，按你的要求新建日程。',
    },
    category: 'productivity',
    service: 'calendar',
  },
  {
    id: 'google-docs',
    name: GOOGLE_SERVICES.docs,
    description: {
      en: 'Read a Doc in full, create and write Docs.',
      zh: '完整阅读文档，新建和撰写文档。',
    },
    category: 'productivity',
    service: 'docs',
  },
  {
    id: 'google-sheets',
    name: GOOGLE_SERVICES.sheets,
    description: {
      en: 'Read tabs and append rows to spreadsheets you name.',
      zh: '读取工作表，往你指定的表格里添加行。',
    },
    category: 'productivity',
    service: 'sheets',
  },
  {
    id: 'google-drive',
    name: GOOGLE_SERVICES.drive,
    description: {
      en: 'Upload files and read what Ombrel created. Searching all of your Drive needs your own Google project.',
      zh: '上传文件，读取 Ombrel 创建的内容。要搜索整个云端硬盘，需要你自己的 Google 项目。',
    },
    category: 'productivity',
    service: 'drive',
  },
  {
    id: 'gmail',
    name: GOOGLE_SERVICES.gmail,
    description: {
      en: 'Read, triage, send and reply. Needs the Advanced mode of the Google setup (your own Google project) — Ombrel never deletes or archives mail.',
      zh: '阅读、整理、发送和回复邮件。需要 Google 设置里的「高级」模式（你自己的 Google 项目）。Ombrel 从不删除或归档邮件。',
    },
    category: 'communication',
    service: 'gmail',
  },
  {
    id: 'notion',
    name: 'Notion',
    description: {
      en: 'Search your workspace, read pages and databases, and write new ones.',
      zh: '搜索你的工作区，读取页面和数据库，也能新建。',
    },
    category: 'productivity',
    vaultProvider: 'notion',
    authType: 'oauth2',
  },
  {
    id: 'airtable',
    name: 'Airtable',
    description: {
      en: 'Read, add and update the records of your bases.',
      zh: '读取、添加和更新你的数据表记录。',
    },
    category: 'productivity',
    vaultProvider: 'airtable',
  },
  {
    id: 'asana',
    name: 'Asana',
    description: {
      en: 'Look up projects, and create and update tasks.',
      zh: '查看项目，新建和更新任务。',
    },
    category: 'productivity',
    vaultProvider: 'asana',
  },
  {
    id: 'wrike',
    name: 'Wrike',
    description: {
      en: 'Look up folders and projects, and create and update tasks.',
      zh: '查看文件夹和项目，新建和更新任务。',
    },
    category: 'productivity',
    vaultProvider: 'wrike',
  },
  {
    id: 'confluence',
    name: 'Confluence',
    description: {
      en: 'Search spaces, and read and write their pages.',
      zh: '搜索空间，阅读和撰写页面。',
    },
    category: 'productivity',
    vaultProvider: 'confluence',
  },
  {
    id: 'sharepoint',
    name: 'SharePoint',
    description: {
      en: 'Access files and lists in SharePoint sites.',
      zh: '访问 SharePoint 站点里的文件和列表。',
    },
    category: 'productivity',
    vaultProvider: 'microsoft-teams',
  },
  {
    id: 'outlook',
    name: 'Outlook',
    description: {
      en: 'Read, search and send the mail of your Outlook account.',
      zh: '阅读、搜索和发送 Outlook 账号的邮件。',
    },
    category: 'productivity',
    vaultProvider: 'outlook',
  },
  {
    id: 'cal',
    name: 'Cal.com',
    description: {
      en: 'See your bookings and event types, and find free times.',
      zh: '查看你的预约和预约类型，找出空闲时间。',
    },
    category: 'productivity',
    vaultProvider: 'cal',
  },
  {
    id: 'jira',
    name: 'Jira',
    description: {
      en: 'Search issues, and create, comment on and update them.',
      zh: '搜索、新建、更新事务，也能发表评论。',
    },
    category: 'productivity',
    vaultProvider: 'jira',
  },
  {
    id: 'dropbox',
    name: 'Dropbox',
    description: {
      en: 'Find, read and upload files.',
      zh: '查找、读取和上传文件。',
    },
    category: 'productivity',
    vaultProvider: 'dropbox',
  },
  {
    id: 'zoom',
    name: 'Zoom',
    description: {
      en: 'See, schedule and change your Zoom meetings.',
      zh: '查看、安排和更改你的 Zoom 会议。',
    },
    category: 'communication',
    vaultProvider: 'zoom',
  },
  {
    id: 'clickup',
    name: 'ClickUp',
    description: {
      en: 'Look up spaces and lists, and create and update tasks.',
      zh: '查看空间和列表，新建和更新任务。',
    },
    category: 'productivity',
    vaultProvider: 'clickup',
  },
  {
    id: 'monday',
    name: 'monday.com',
    description: {
      en: 'Read boards, and add and update their items.',
      zh: '读取看板，添加和更新条目。',
    },
    category: 'productivity',
    vaultProvider: 'monday',
  },
  {
    id: 'calendly',
    name: 'Calendly',
    description: {
      en: 'See your scheduled events and the links with which people book you.',
      zh: '查看已安排的日程，以及别人用来约你的链接。',
    },
    category: 'productivity',
    vaultProvider: 'calendly',
  },
  {
    id: 'intercom',
    name: 'Intercom',
    description: {
      en: 'Look up contacts, and read and answer conversations.',
      zh: '查找联系人，阅读和回复对话。',
    },
    category: 'communication',
    vaultProvider: 'intercom',
  },
  {
    id: 'mercury',
    name: 'Mercury',
    description: {
      en: 'See the balances and transactions of your business accounts.',
      zh: '查看企业账户的余额和交易。',
    },
    category: 'business',
    vaultProvider: 'mercury',
  },
  {
    id: 'ramp',
    name: 'Ramp',
    description: {
      en: 'See card transactions, reimbursements and who spent what.',
      zh: '查看刷卡交易、报销，以及谁花了什么。',
    },
    category: 'business',
    vaultProvider: 'ramp',
  },
  {
    id: 'mixpanel',
    name: 'Mixpanel',
    description: {
      en: 'Ask about events, funnels and retention of your product.',
      zh: '查询产品的事件、漏斗和留存。',
    },
    category: 'ai',
    vaultProvider: 'mixpanel',
  },
  {
    id: 'apple-calendar',
    name: 'Apple Calendar',
    description: {
      en: 'Read and write events in the macOS Calendar app — local, no API key, macOS only.',
      zh: '读写 macOS「日历」里的日程。本地运行，无需 API 密钥，仅限 macOS。',
    },
    category: 'productivity',
    vaultProvider: 'apple-calendar',
    isBuiltIn: true,
  },
  {
    id: 'apple-reminders',
    name: 'Apple Reminders',
    description: {
      en: 'Read and write reminders in the macOS Reminders app — local, no API key, macOS only.',
      zh: '读写 macOS「提醒事项」。本地运行，无需 API 密钥，仅限 macOS。',
    },
    category: 'productivity',
    vaultProvider: 'apple-reminders',
    isBuiltIn: true,
  },
  {
    id: 'tech-radar-search',
    name: 'Tech Radar Search',
    description: {
      en: "What's trending in tech right now — one call across HN, GitHub trending, arXiv, Reddit tech subs, YC & crowdfunding.",
      zh: '看看科技圈现在流行什么：一次查遍 HN、GitHub 趋势、arXiv、Reddit 科技版块、YC 和众筹。',
    },
    category: 'ai',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'hackernews',
    name: 'Hacker News',
    description: {
      en: 'Read top / new / best / ask / show / job stories, items, and full-text search. No auth.',
      zh: '阅读热门、最新、最佳、Ask、Show 和招聘帖，还能全文搜索。无需登录。',
    },
    category: 'ai',
    vaultProvider: 'hackernews',
    isBuiltIn: true,
  },
  {
    id: 'wikipedia',
    name: 'Wikipedia',
    description: {
      en: 'Search articles + fetch summaries / sections / images / categories. Multilingual; no auth.',
      zh: '搜索条目，读取摘要、章节、图片和分类。多语言，无需登录。',
    },
    category: 'ai',
    vaultProvider: 'wikipedia',
    isBuiltIn: true,
  },
  {
    id: 'loom',
    name: 'Loom',
    description: {
      en: 'Find your recordings and read their transcripts.',
      zh: '查找你的录屏，阅读其中的转写。',
    },
    category: 'communication',
    vaultProvider: 'loom',
  },
  {
    id: 'attio',
    name: 'Attio',
    description: {
      en: 'Look up people, companies and deals, and keep their records up to date.',
      zh: '查找联系人、公司和交易，并保持记录最新。',
    },
    category: 'business',
    vaultProvider: 'attio',
  },
  {
    id: 'replicate',
    name: 'Replicate',
    description: {
      en: 'Run open models for pictures, sound and text.',
      zh: '运行处理图片、声音和文字的开源模型。',
    },
    category: 'ai',
    vaultProvider: 'replicate',
  },
  {
    id: 'trello',
    name: 'Trello',
    description: {
      en: 'Read boards, and add, move and update cards.',
      zh: '读取看板，添加、移动和更新卡片。',
    },
    category: 'productivity',
    vaultProvider: 'trello',
  },
  {
    id: 'mailchimp',
    name: 'Mailchimp',
    description: {
      en: 'See audiences and campaigns, and how they did.',
      zh: '查看受众和营销邮件，以及它们的效果。',
    },
    category: 'communication',
    vaultProvider: 'mailchimp',
  },
  {
    id: 'datadog',
    name: 'Datadog',
    description: {
      en: 'Search logs and metrics, and see which monitors have raised an alarm.',
      zh: '搜索日志和指标，看哪些监控在报警。',
    },
    category: 'dev',
    vaultProvider: 'datadog',
  },
  {
    id: 'obsidian',
    name: 'Obsidian',
    description: {
      en: 'Read, search, and edit notes in your local vault.',
      zh: '读取、搜索和编辑本地仓库里的笔记。',
    },
    category: 'productivity',
    vaultProvider: 'obsidian',
  },
  {
    id: 'github',
    name: 'GitHub',
    description: {
      en: 'Search code, and read and write issues and pull requests.',
      zh: '搜索代码，读写 issue 和 pull request。',
    },
    category: 'dev',
    vaultProvider: 'github',
    authType: 'oauth2',
  },
  {
    id: 'linear',
    name: 'Linear',
    description: {
      en: 'Search issues and projects, and create and update issues.',
      zh: '搜索 issue 和项目，新建和更新 issue。',
    },
    category: 'dev',
    vaultProvider: 'linear',
  },
  {
    id: 'vercel',
    name: 'Vercel',
    description: {
      en: 'See projects and deployments, and why a build has failed.',
      zh: '查看项目和部署，以及构建失败的原因。',
    },
    category: 'dev',
    vaultProvider: 'vercel',
  },
  {
    id: 'supabase',
    name: 'Supabase',
    description: {
      en: 'Read and write the tables of your project.',
      zh: '读写你项目里的数据表。',
    },
    category: 'dev',
    vaultProvider: 'supabase',
  },
  {
    id: 'figma',
    name: 'Figma',
    description: {
      en: 'Read files and their comments, and export frames as pictures.',
      zh: '读取文件和评论，把画框导出成图片。',
    },
    category: 'dev',
    vaultProvider: 'figma',
  },
  {
    id: 'firecrawl',
    name: 'Firecrawl',
    description: {
      en: 'Crawl sites and extract clean structured data.',
      zh: '抓取网站，提取干净的结构化数据。',
    },
    category: 'dev',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'n8n',
    name: 'n8n',
    description: {
      en: 'See your workflows and their runs, and start one.',
      zh: '查看工作流和运行记录，也能启动一个。',
    },
    category: 'dev',
    vaultProvider: 'n8n',
  },
  {
    id: 'gitlab',
    name: 'GitLab',
    description: {
      en: 'Read projects, issues and merge requests, and create new ones.',
      zh: '读取项目、issue 和合并请求，也能新建。',
    },
    category: 'dev',
    vaultProvider: 'gitlab',
  },
  {
    id: 'sentry',
    name: 'Sentry',
    description: {
      en: 'Look up errors, how often they happen and where they come from.',
      zh: '查看错误、出现的频率和来源。',
    },
    category: 'dev',
    vaultProvider: 'sentry',
  },
  {
    id: 'cloudflare',
    name: 'Cloudflare',
    description: {
      en: 'See zones, DNS records and Workers.',
      zh: '查看域名、DNS 记录和 Workers。',
    },
    category: 'dev',
    vaultProvider: 'cloudflare',
  },
  {
    id: 'posthog',
    name: 'PostHog',
    description: {
      en: 'Ask about events, trends and feature flags of your product.',
      zh: '查询产品的事件、趋势和功能开关。',
    },
    category: 'dev',
    vaultProvider: 'posthog',
  },
  {
    id: 'pagerduty',
    name: 'PagerDuty',
    description: {
      en: 'See open incidents and who is on call.',
      zh: '查看未解决的故障，以及谁在值班。',
    },
    category: 'dev',
    vaultProvider: 'pagerduty',
  },
  {
    id: 'slack',
    name: 'Slack',
    description: {
      en: 'Search channels, read threads and send messages.',
      zh: '搜索频道，阅读讨论串，发送消息。',
    },
    category: 'communication',
    vaultProvider: 'slack',
    authType: 'oauth2',
  },
  {
    id: 'telegram',
    name: 'Telegram',
    description: {
      en: 'Send messages as your bot, and read what it was sent.',
      zh: '以你的机器人身份发消息，并读取它收到的消息。',
    },
    category: 'communication',
    vaultProvider: 'telegram',
  },
  {
    id: 'discord',
    name: 'Discord',
    description: {
      en: 'Read channels and send messages as your bot.',
      zh: '以你的机器人身份阅读频道、发送消息。',
    },
    category: 'communication',
    vaultProvider: 'discord',
  },
  {
    id: 'twilio',
    name: 'Twilio',
    description: {
      en: 'Send text messages and look up calls.',
      zh: '发送短信，查看通话记录。',
    },
    category: 'communication',
    vaultProvider: 'twilio',
  },
  {
    id: 'sendgrid',
    name: 'SendGrid',
    description: {
      en: 'Send emails and see whether they have arrived.',
      zh: '发送邮件，并查看是否送达。',
    },
    category: 'communication',
    vaultProvider: 'sendgrid',
  },
  {
    id: 'resend',
    name: 'Resend',
    description: {
      en: 'Send emails from your own domain.',
      zh: '用你自己的域名发送邮件。',
    },
    category: 'communication',
    vaultProvider: 'resend',
  },
  {
    id: 'reddit',
    name: 'Reddit',
    description: {
      en: 'Read subreddits, posts and comments.',
      zh: '阅读版块、帖子和评论。',
    },
    category: 'communication',
    vaultProvider: 'reddit',
  },
  {
    id: 'perplexity',
    name: 'Perplexity',
    description: {
      en: 'Answers from the web, with their sources.',
      zh: '从网上找答案，并附上来源。',
    },
    category: 'ai',
    vaultProvider: 'perplexity',
  },
  {
    id: 'x-search',
    name: 'X Search',
    description: {
      en: 'Search and research X (Twitter) — Grok grounded in live posts with citations.',
      zh: '在 X（Twitter）上搜索和调研：由 Grok 依据实时帖子回答，并注明出处。',
    },
    category: 'ai',
    vaultProvider: 'xai',
  },
  {
    id: 'reddit-search',
    name: 'Reddit Search',
    description: {
      en: 'Search Reddit discussions — what people are saying about a topic, with thread URLs.',
      zh: '搜索 Reddit 上的讨论：大家怎么看某个话题，附帖子链接。',
    },
    category: 'ai',
    vaultProvider: 'firecrawl',
  },
  {
    id: 'tavily',
    name: 'Tavily',
    description: {
      en: 'Search the web and read the pages that it finds.',
      zh: '搜索网页，并阅读找到的页面。',
    },
    category: 'ai',
    vaultProvider: 'tavily',
  },
  {
    id: 'serpapi',
    name: 'SerpApi',
    description: {
      en: 'Results of Google and other search engines.',
      zh: '获取 Google 和其他搜索引擎的结果。',
    },
    category: 'ai',
    vaultProvider: 'serpapi',
  },
  {
    id: 'elevenlabs',
    name: 'ElevenLabs',
    description: {
      en: 'Turn text into natural speech.',
      zh: '把文字变成自然的语音。',
    },
    category: 'ai',
    vaultProvider: 'elevenlabs',
  },
  {
    id: 'seedream',
    name: 'Seedream',
    description: {
      en: 'Make and edit pictures from a description.',
      zh: '根据描述生成和修改图片。',
    },
    category: 'ai',
    vaultProvider: 'seedream',
  },
  {
    id: 'gamma',
    name: 'Gamma',
    description: {
      en: 'Make presentations, documents and web pages from a text.',
      zh: '用一段文字做出演示文稿、文档和网页。',
    },
    category: 'ai',
    vaultProvider: 'gamma',
  },
  {
    id: 'hubspot',
    name: 'HubSpot',
    description: {
      en: 'Look up contacts, companies and deals, and keep them up to date.',
      zh: '查找联系人、公司和交易，并保持最新。',
    },
    category: 'business',
    vaultProvider: 'hubspot',
  },
  {
    id: 'shopify',
    name: 'Shopify',
    description: {
      en: 'See orders, products and customers of your store.',
      zh: '查看你店铺的订单、商品和顾客。',
    },
    category: 'business',
    vaultProvider: 'shopify',
  },
  {
    id: 'stripe',
    name: 'Stripe',
    description: {
      en: 'Look up payments, customers, invoices and subscriptions.',
      zh: '查看付款、客户、发票和订阅。',
    },
    category: 'business',
    vaultProvider: 'stripe',
  },
  {
    id: 'zendesk',
    name: 'Zendesk',
    description: {
      en: 'Search tickets, and read, answer and update them.',
      zh: '搜索、阅读、回复和更新工单。',
    },
    category: 'business',
    vaultProvider: 'zendesk',
  },
]

/** Elsewhere than on a Mac, there are no applications of macOS. */
const isThere = ({ id }: Pick<ToolEntry, 'id'>) => isMac || !id.startsWith('apple-')

/** The sites of tools for which there is no stored picture. Google has a small one of each. */
const SITES: Record<string, string> = {
  wrike: 'wrike.com',
  sharepoint: 'sharepoint.com',
  outlook: 'outlook.com',
  cal: 'cal.com',
  monday: 'monday.com',
  mercury: 'mercury.com',
  ramp: 'ramp.com',
  attio: 'attio.com',
  firecrawl: 'firecrawl.dev',
  slack: 'slack.com',
  twilio: 'twilio.com',
  sendgrid: 'sendgrid.com',
  tavily: 'tavily.com',
  serpapi: 'serpapi.com',
  gamma: 'gamma.app',
}
/**
 * Used both for the `logo` of a tool and for loading ahead in `loadSitePictures`. The two have to
 * give exactly the same address, or the browser couldn't reuse what it has loaded. The site goes
 * into the address as it is, without encoding, so an entry of `SITES` has to be a bare host name:
 * 'cal.com' becomes `domain=cal.com`.
 */
const sitePicture = (site: string) => `https://www.google.com/s2/favicons?domain=${site}&sz=128`

/**
 * Built once, when the module loads. The filter runs first, so outside macOS the two Apple tools
 * are missing and the others keep their order. A stored picture wins over the site's: Ramp, for
 * example, gets the one from Google only if there is no './pictures/ramp.svg'. A tool with neither
 * has an undefined `logo`, so whoever shows it must cope without one. Adding a stored picture
 * doesn't end the request in `loadSitePictures`, which goes by `SITES` alone, so the entry there
 * should be removed too. Each tool is copied, which leaves `ENTRIES` unchanged.
 */
export const TOOLS: readonly ToolEntry[] = ENTRIES.filter(isThere).map((tool) => ({
  ...tool,
  logo: PICTURES[`./pictures/${tool.id}.svg`] ?? (SITES[tool.id] && sitePicture(SITES[tool.id]!)),
}))

/**
 * Does two jobs: it records that the pictures have been asked for, and it holds on to the image
 * elements, which are never put into the document and which nothing else here refers to. It
 * belongs to the module, so all callers share it, and it lasts until the page is loaded again.
 */
const asked: HTMLImageElement[] = []

/** To be called where only some tools are shown: Google is then asked for all pictures, and doesn't learn which tools the user has. */
export function loadSitePictures(): void {
  // Makes it harmless to call this on each render or from several places. The first call fills the
  // list with all 15 images before it returns, without waiting for any to arrive, so a second call
  // right after it already stops here. It also means that a picture that failed to load isn't
  // asked for again by this function.
  if (asked.length > 0) return
  // Goes through all of `SITES`, and neither through `TOOLS` nor through what is on the screen.
  // That is the point of the function: the requests are the same whatever the user has connected.
  // Skipping sites whose tools aren't shown would save a few requests, but would make them depend
  // on the user again. None of the sites belongs to an Apple tool, so the set is also the same on
  // each platform.
  for (const site of Object.values(SITES)) {
    // Setting `src` is enough to make the browser fetch a picture, even for an image outside the
    // document. `Object.assign` sets it like a normal assignment and returns the image, so that it
    // can be created, started and stored in one step. Nothing listens for errors, so without a
    // connection the pictures are simply missing.
    asked.push(Object.assign(new Image(), { src: sitePicture(site) }))
  }
}
