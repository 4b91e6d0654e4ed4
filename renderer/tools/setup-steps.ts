// Where the user gets the key of a tool, by the name under which the vault stores the credential.

import type { Texts } from '../../src/shared/interface-language.ts'

/**
 * Having an entry does more than show a list: for a provider without a form, it also makes
 * fieldsOf label the field "Token" and word the placeholder to match. Each key must be the
 * vaultProvider of a catalogue tool that isn't built in and has no authType, or the test fails.
 * Both languages need their own list, though the lists may differ in length. Within one list no
 * step may repeat, because KeyDialog uses the text as the React key. The steps are shown as plain
 * text, so addresses in them are not links. Where a provider has a form, the steps should cover
 * its required fields.
 */
export const SETUP_STEPS: Record<string, Texts<string[]>> = {
  perplexity: {
    en: [
      'Log in to Perplexity and open Settings → API',
      'Add a payment method if there is none yet, then generate an API key',
      'The key begins with pplx-. Paste it below',
    ],
    zh: [
      '登录 Perplexity，打开 Settings → API',
      '如果还没有付款方式，先添加一个，再生成 API key',
      '密钥以 pplx- 开头，粘贴到下面',
    ],
  },
  xai: {
    en: [
      'Log in to the xAI Console (console.x.ai) and open API Keys',
      'Create a key that may use the chat endpoint and the Grok models',
      'The key begins with xai-. Paste it below',
    ],
    zh: [
      '登录 xAI Console（console.x.ai），打开 API Keys',
      '创建一个可以使用 chat 接口和 Grok 模型的密钥',
      '密钥以 xai- 开头，粘贴到下面',
    ],
  },
  seedream: {
    en: [
      'Log in to the BytePlus console and open ModelArk',
      'Activate a Seedream model under Model activation',
      'Create a key under API Key Management and paste it below',
    ],
    zh: [
      '登录 BytePlus 控制台，打开 ModelArk',
      '在 Model activation 里开通一个 Seedream 模型',
      '在 API Key Management 里创建密钥，粘贴到下面',
    ],
  },
  telegram: {
    en: [
      'Open a chat with @BotFather in Telegram and send /newbot',
      'Choose a name and a username for your bot',
      'BotFather answers with a token: digits, a colon and a long code. Paste it below',
    ],
    zh: [
      '在 Telegram 里和 @BotFather 聊天，发送 /newbot',
      '给你的机器人取名字和用户名',
      'BotFather 会回复一个 token：数字、冒号和一长串字符，粘贴到下面',
    ],
  },
  discord: {
    en: [
      'Open the Discord Developer Portal and create a New Application',
      'Under Bot, switch on Message Content Intent and press Reset Token',
      'Under OAuth2 → URL Generator, choose the scope "bot" with the permissions to read and send messages, and open the link to add the bot to your server',
      'Paste the bot token below',
    ],
    zh: [
      '打开 Discord Developer Portal，点 New Application',
      '在 Bot 里打开 Message Content Intent，点 Reset Token',
      '在 OAuth2 → URL Generator 里选择 scope「bot」，勾上读取和发送消息的权限，再打开生成的链接，把机器人加进你的服务器',
      '把机器人的 token 粘贴到下面',
    ],
  },
  reddit: {
    en: [
      'Log in to Reddit and open reddit.com/prefs/apps',
      'Press "create another app…" and choose the type "script"',
      'The client ID stands under the name of the app, the secret beside "secret"',
      'Paste both values below',
    ],
    zh: [
      '登录 Reddit，打开 reddit.com/prefs/apps',
      '点「create another app…」，类型选「script」',
      'Client ID 在应用名称下面，密钥在「secret」旁边',
      '把两个值都粘贴到下面',
    ],
  },
  twilio: {
    en: [
      'Log in to the Twilio Console',
      'Your Account SID and Auth Token are shown on the dashboard',
      'Copy both values and paste below',
    ],
    zh: ['登录 Twilio Console', '首页上就有你的 Account SID 和 Auth Token', '复制这两个值，粘贴到下面'],
  },
  shopify: {
    en: [
      'In your Shopify admin, open Settings → Apps and sales channels → Develop apps',
      'Create an app and grant it the Admin API scopes read_products, read_orders and read_customers',
      'Install the app. Its Admin API access token is shown only once and begins with shpat_',
      'Paste your store domain and the token below',
    ],
    zh: [
      '在 Shopify 后台打开 Settings → Apps and sales channels → Develop apps',
      '新建一个应用，授予 Admin API 权限 read_products、read_orders 和 read_customers',
      '安装这个应用。Admin API access token 以 shpat_ 开头，只显示一次',
      '把店铺域名和 token 粘贴到下面',
    ],
  },
  confluence: {
    en: [
      'Log in at id.atlassian.com and open Security → API tokens',
      'Create an API token and copy it',
      'Paste it below, with your site domain and the email address of that account',
    ],
    zh: [
      '登录 id.atlassian.com，打开 Security → API tokens',
      '创建一个 API token 并复制',
      '粘贴到下面，同时填写站点域名和该账号的邮箱',
    ],
  },
  'microsoft-teams': {
    en: [
      'Go to Azure Portal → App registrations → New registration',
      'After registration, copy the Application (Client) ID and Directory (Tenant) ID',
      'Under Certificates & Secrets, create a Client Secret',
      'Grant Microsoft Graph API permissions (e.g. ChannelMessage.Send)',
      'Enter all three values below',
    ],
    zh: [
      '打开 Azure Portal → App registrations → New registration',
      '注册后，复制 Application (Client) ID 和 Directory (Tenant) ID',
      '在 Certificates & Secrets 里创建一个 Client Secret',
      '授予 Microsoft Graph API 权限（例如 ChannelMessage.Send）',
      '把三个值填在下面',
    ],
  },
  outlook: {
    en: [
      'Go to Azure Portal → App registrations → New registration',
      'Copy the Application (Client) ID and Directory (Tenant) ID',
      'Under Certificates & Secrets, create a Client Secret',
      'Grant Microsoft Graph API permissions for Mail',
      'Enter all three values below',
    ],
    zh: [
      '打开 Azure Portal → App registrations → New registration',
      '复制 Application (Client) ID 和 Directory (Tenant) ID',
      '在 Certificates & Secrets 里创建一个 Client Secret',
      '授予 Microsoft Graph API 的邮件（Mail）权限',
      '把三个值填在下面',
    ],
  },
  supabase: {
    en: [
      'Open your project in the Supabase dashboard',
      'Under Project Settings → API, copy the Project URL and the service_role key',
      'That key may read and write every table, so only share it with tools you trust',
      'Paste both values below',
    ],
    zh: [
      '在 Supabase 控制台打开你的项目',
      '在 Project Settings → API 里复制 Project URL 和 service_role 密钥',
      '这个密钥可以读写所有数据表，只交给你信任的工具',
      '把两个值都粘贴到下面',
    ],
  },
  obsidian: {
    en: [
      'Simplest: leave Vault Path blank and click Save — Ombrel will auto-detect your most recently opened Obsidian vault.',
      'Multiple vaults? Paste the absolute path to the one you want (right-click the vault name in Obsidian → Reveal in Finder / Show in Explorer to find it).',
      'Read/write/search work offline against the files directly; Obsidian does not need to be running.',
      "Advanced (optional): to enable get_active_note or get_daily_note, install the 'Local REST API' plugin and fill in the advanced fields.",
    ],
    zh: [
      '最简单的方式：仓库路径留空，直接保存，Ombrel 会自动找到你最近打开的 Obsidian 仓库。',
      '有多个仓库？粘贴你想用的那个的完整路径（在 Obsidian 里右键点仓库名 → 在访达 / 资源管理器中显示，就能找到）。',
      '读取、写入和搜索都直接操作本地文件，Obsidian 不用开着。',
      '高级（可选）：要使用 get_active_note 或 get_daily_note，先安装「Local REST API」插件，再填写高级选项。',
    ],
  },
  sentry: {
    en: [
      'Log in to Sentry and open your user settings → Personal Tokens',
      'Create a token with the scopes org:read, project:read and event:read',
      'Paste the token below',
    ],
    zh: [
      '登录 Sentry，打开用户设置 → Personal Tokens',
      '创建一个 token，权限选 org:read、project:read 和 event:read',
      '把 token 粘贴到下面',
    ],
  },
  zoom: {
    en: [
      'Log in to the Zoom App Marketplace and choose Develop → Build App',
      'Create an app that may read and write your meetings, and activate it',
      'Generate an access token for the app and paste it below',
    ],
    zh: [
      '登录 Zoom App Marketplace，选择 Develop → Build App',
      '新建一个可以读写你的会议的应用，并启用它',
      '为这个应用生成 access token，粘贴到下面',
    ],
  },
  cloudflare: {
    en: [
      'Log in to the Cloudflare dashboard and open My Profile → API Tokens',
      'Create a token with the template "Read all resources", or choose the zones that Ombrel may change',
      'The token is shown only once. Paste it below',
    ],
    zh: [
      '登录 Cloudflare 控制台，打开 My Profile → API Tokens',
      '用模板「Read all resources」创建 token，或者选择 Ombrel 可以更改的域名',
      'token 只显示一次，粘贴到下面',
    ],
  },
  jira: {
    en: [
      'Log in at id.atlassian.com and open Security → API tokens',
      'Create an API token and copy it',
      'Paste it below, with the name of your site and the email address of that account',
    ],
    zh: [
      '登录 id.atlassian.com，打开 Security → API tokens',
      '创建一个 API token 并复制',
      '粘贴到下面，同时填写站点名称和该账号的邮箱',
    ],
  },
  dropbox: {
    en: [
      'Open the Dropbox App Console and press Create app',
      'Under Permissions, grant files.metadata.read, files.content.read and files.content.write',
      'Under Settings, generate an access token and paste it below',
    ],
    zh: [
      '打开 Dropbox App Console，点 Create app',
      '在 Permissions 里勾选 files.metadata.read、files.content.read 和 files.content.write',
      '在 Settings 里生成 access token，粘贴到下面',
    ],
  },
  gitlab: {
    en: [
      'Log in to GitLab and open Preferences → Access tokens',
      'Add a token with the scope "api", or "read_api" if Ombrel should change nothing',
      'The token begins with glpat-. Paste it below',
    ],
    zh: [
      '登录 GitLab，打开 Preferences → Access tokens',
      '添加一个 token，权限选「api」；如果不想让 Ombrel 改动任何内容，就选「read_api」',
      'token 以 glpat- 开头，粘贴到下面',
    ],
  },
  posthog: {
    en: [
      'Log in to PostHog and open Settings → Personal API keys',
      'Create a key with read scopes at least; add the write scope for annotations if Ombrel should make them',
      'The key begins with phx_. Paste it below',
      "On a self-hosted or EU instance, set POSTHOG_HOST in the local service's environment to the address of your instance",
    ],
    zh: [
      '登录 PostHog，打开 Settings → Personal API keys',
      '创建一个至少有读取权限的密钥；如果想让 Ombrel 添加注释，再勾上 annotations 的写入权限',
      '密钥以 phx_ 开头，粘贴到下面',
      '如果用的是自建或欧盟实例，请在本地服务的环境变量 POSTHOG_HOST 里填写它的地址',
    ],
  },
  pagerduty: {
    en: [
      'Log in to PagerDuty and open My Profile → User Settings',
      'Press Create API User Token',
      'The token is shown only once. Paste it below',
    ],
    zh: [
      '登录 PagerDuty，打开 My Profile → User Settings',
      '点 Create API User Token',
      'token 只显示一次，粘贴到下面',
    ],
  },
  clickup: {
    en: [
      'Log in to ClickUp and open Settings → Apps',
      'Under API Token, press Generate',
      'The token begins with pk_. Paste it below',
    ],
    zh: ['登录 ClickUp，打开 Settings → Apps', '在 API Token 里点 Generate', 'token 以 pk_ 开头，粘贴到下面'],
  },
  monday: {
    en: [
      'Log in to monday.com, click your picture and open Developers',
      'Open API token → Show, and copy your personal token',
      'Paste it below',
    ],
    zh: [
      '登录 monday.com，点你的头像，打开 Developers',
      '打开 API token → Show，复制你的个人 token',
      '粘贴到下面',
    ],
  },
  calendly: {
    en: [
      'Log in to Calendly and open Integrations & apps → API and webhooks',
      'Generate a personal access token',
      'The token is shown only once. Paste it below',
    ],
    zh: [
      '登录 Calendly，打开 Integrations & apps → API and webhooks',
      '生成一个 personal access token',
      'token 只显示一次，粘贴到下面',
    ],
  },
  intercom: {
    en: [
      'Open the Intercom Developer Hub and create a new app for your workspace',
      'Under Authentication, copy the access token',
      'Paste it below',
    ],
    zh: [
      '打开 Intercom Developer Hub，为你的工作区新建一个应用',
      '在 Authentication 里复制 access token',
      '粘贴到下面',
    ],
  },
  mercury: {
    en: [
      'Log in to Mercury and open Settings → API Tokens',
      'Create a token; "Read Only" is enough to see balances and transactions',
      'The token is shown only once. Paste it below',
    ],
    zh: [
      '登录 Mercury，打开 Settings → API Tokens',
      '创建一个 token；只看余额和交易的话，选「Read Only」就够了',
      'token 只显示一次，粘贴到下面',
    ],
  },
  mixpanel: {
    en: [
      'Log in to Mixpanel and open Organization Settings → Service Accounts',
      'Add a service account with access to your project. Its secret is shown only once',
      'The numeric project ID is at the top of Project Settings',
      'Set the region to "eu" for European data residency, otherwise leave "us"',
      'Paste all 3-4 fields below',
    ],
    zh: [
      '登录 Mixpanel，打开 Organization Settings → Service Accounts',
      '添加一个能访问你项目的 service account，它的密钥只显示一次',
      '数字形式的 project ID 在 Project Settings 顶部',
      '数据存放在欧洲的话，区域填「eu」，否则保持「us」',
      '把这 3～4 项都填在下面',
    ],
  },
  ramp: {
    en: [
      'Log in to Ramp as an admin and open Company → Developer',
      'Create an app with the client credentials grant and the read scopes that you want',
      'Copy its client ID and client secret',
      'Paste both below; leave Scope blank for sensible read defaults',
    ],
    zh: [
      '用管理员账号登录 Ramp，打开 Company → Developer',
      '新建一个应用，选择 client credentials 授权方式和你需要的读取权限',
      '复制它的 client ID 和 client secret',
      '把两个值都粘贴到下面；权限范围留空，就使用合适的默认读取权限',
    ],
  },
  loom: {
    en: [
      'Log in to Loom as an admin of your workspace and open the settings for developers',
      'Create an access token that may read recordings and transcripts',
      'Paste it below',
    ],
    zh: [
      '用工作区管理员账号登录 Loom，打开开发者设置',
      '创建一个可以读取录屏和转写的 access token',
      '粘贴到下面',
    ],
  },
  attio: {
    en: [
      'Log in to Attio and open Workspace settings → Developers',
      'Create an access token that may read and write records, notes and tasks',
      'Paste it below',
    ],
    zh: [
      '登录 Attio，打开 Workspace settings → Developers',
      '创建一个可以读写记录、笔记和任务的 access token',
      '粘贴到下面',
    ],
  },
  replicate: {
    en: [
      'Log in to Replicate and open Account settings → API tokens',
      'Create a token. It begins with r8_',
      'Paste it below',
    ],
    zh: ['登录 Replicate，打开 Account settings → API tokens', '创建一个 token，它以 r8_ 开头', '粘贴到下面'],
  },
  trello: {
    en: [
      'Open trello.com/power-ups/admin and create a Power-Up for your workspace',
      'Under API Key, generate a key',
      'Follow the link "Token" beside the key and allow the access',
      'Paste both values below',
    ],
    zh: [
      '打开 trello.com/power-ups/admin，为你的工作区新建一个 Power-Up',
      '在 API Key 里生成一个密钥',
      '点密钥旁边的「Token」链接，允许访问',
      '把两个值都粘贴到下面',
    ],
  },
  mailchimp: {
    en: [
      'Log in to Mailchimp, click your picture and open Profile → Extras → API keys',
      'Create a key. Its end, such as -us21, names your data center',
      'Paste it below',
    ],
    zh: [
      '登录 Mailchimp，点你的头像，打开 Profile → Extras → API keys',
      '创建一个密钥。它的结尾（例如 -us21）就是你的数据中心',
      '粘贴到下面',
    ],
  },
  datadog: {
    en: [
      'Log in to Datadog and open Organization Settings → API Keys to create an API key',
      'Under Personal Settings → Application Keys, create an application key',
      'If your address is not app.datadoghq.com, enter its domain as the site',
      'Paste the keys below',
    ],
    zh: [
      '登录 Datadog，打开 Organization Settings → API Keys，创建一个 API key',
      '在 Personal Settings → Application Keys 里创建一个 application key',
      '如果你的地址不是 app.datadoghq.com，就在站点里填写它的域名',
      '把密钥粘贴到下面',
    ],
  },
}
