// Where the user gets the key of a tool, by the name under which the vault stores the credential.

export const SETUP_STEPS: Record<string, string[]> = {
  perplexity: [
    'Log in to Perplexity and open Settings → API',
    'Add a payment method if there is none yet, then generate an API key',
    'The key begins with pplx-. Paste it below',
  ],
  xai: [
    'Log in to the xAI Console (console.x.ai) and open API Keys',
    'Create a key that may use the chat endpoint and the Grok models',
    'The key begins with xai-. Paste it below',
  ],
  seedream: [
    'Log in to the BytePlus console and open ModelArk',
    'Activate a Seedream model under Model activation',
    'Create a key under API Key Management and paste it below',
  ],
  telegram: [
    'Open a chat with @BotFather in Telegram and send /newbot',
    'Choose a name and a username for your bot',
    'BotFather answers with a token: digits, a colon and a long code. Paste it below',
  ],
  discord: [
    'Open the Discord Developer Portal and create a New Application',
    'Under Bot, switch on Message Content Intent and press Reset Token',
    'Under OAuth2 → URL Generator, choose the scope "bot" with the permissions to read and send messages, and open the link to add the bot to your server',
    'Paste the bot token below',
  ],
  reddit: [
    'Log in to Reddit and open reddit.com/prefs/apps',
    'Press "create another app…" and choose the type "script"',
    'The client ID stands under the name of the app, the secret beside "secret"',
    'Paste both values below',
  ],
  twilio: [
    'Log in to the Twilio Console',
    'Your Account SID and Auth Token are shown on the dashboard',
    'Copy both values and paste below',
  ],
  shopify: [
    'In your Shopify admin, open Settings → Apps and sales channels → Develop apps',
    'Create an app and grant it the Admin API scopes read_products, read_orders and read_customers',
    'Install the app. Its Admin API access token is shown only once and begins with shpat_',
    'Paste your store domain and the token below',
  ],
  confluence: [
    'Log in at id.atlassian.com and open Security → API tokens',
    'Create an API token and copy it',
    'Paste it below, with your site domain and the email address of that account',
  ],
  'microsoft-teams': [
    'Go to Azure Portal → App registrations → New registration',
    'After registration, copy the Application (Client) ID and Directory (Tenant) ID',
    'Under Certificates & Secrets, create a Client Secret',
    'Grant Microsoft Graph API permissions (e.g. ChannelMessage.Send)',
    'Enter all three values below',
  ],
  outlook: [
    'Go to Azure Portal → App registrations → New registration',
    'Copy the Application (Client) ID and Directory (Tenant) ID',
    'Under Certificates & Secrets, create a Client Secret',
    'Grant Microsoft Graph API permissions for Mail',
    'Enter all three values below',
  ],
  supabase: [
    'Open your project in the Supabase dashboard',
    'Under Project Settings → API, copy the Project URL and the service_role key',
    'That key may read and write every table, so only share it with tools you trust',
    'Paste both values below',
  ],
  obsidian: [
    'Simplest: leave Vault Path blank and click Save — Ombrel will auto-detect your most recently opened Obsidian vault.',
    'Multiple vaults? Paste the absolute path to the one you want (right-click the vault name in Obsidian → Reveal in Finder / Show in Explorer to find it).',
    'Read/write/search work offline against the files directly; Obsidian does not need to be running.',
    "Advanced (optional): to enable get_active_note or get_daily_note, install the 'Local REST API' plugin and fill in the advanced fields.",
  ],
  sentry: [
    'Log in to Sentry and open your user settings → Personal Tokens',
    'Create a token with the scopes org:read, project:read and event:read',
    'Paste the token below',
  ],
  zoom: [
    'Log in to the Zoom App Marketplace and choose Develop → Build App',
    'Create an app that may read and write your meetings, and activate it',
    'Generate an access token for the app and paste it below',
  ],
  cloudflare: [
    'Log in to the Cloudflare dashboard and open My Profile → API Tokens',
    'Create a token with the template "Read all resources", or choose the zones that Ombrel may change',
    'The token is shown only once. Paste it below',
  ],
  jira: [
    'Log in at id.atlassian.com and open Security → API tokens',
    'Create an API token and copy it',
    'Paste it below, with the name of your site and the email address of that account',
  ],
  dropbox: [
    'Open the Dropbox App Console and press Create app',
    'Under Permissions, grant files.metadata.read, files.content.read and files.content.write',
    'Under Settings, generate an access token and paste it below',
  ],
  gitlab: [
    'Log in to GitLab and open Preferences → Access tokens',
    'Add a token with the scope "api", or "read_api" if Ombrel should change nothing',
    'The token begins with glpat-. Paste it below',
  ],
  posthog: [
    'Log in to PostHog and open Settings → Personal API keys',
    'Create a key with read scopes at least; add the write scope for annotations if Ombrel should make them',
    'The key begins with phx_. Paste it below',
    "On a self-hosted or EU instance, set POSTHOG_HOST in the local service's environment to the address of your instance",
  ],
  pagerduty: [
    'Log in to PagerDuty and open My Profile → User Settings',
    'Press Create API User Token',
    'The token is shown only once. Paste it below',
  ],
  clickup: [
    'Log in to ClickUp and open Settings → Apps',
    'Under API Token, press Generate',
    'The token begins with pk_. Paste it below',
  ],
  monday: [
    'Log in to monday.com, click your picture and open Developers',
    'Open API token → Show, and copy your personal token',
    'Paste it below',
  ],
  calendly: [
    'Log in to Calendly and open Integrations & apps → API and webhooks',
    'Generate a personal access token',
    'The token is shown only once. Paste it below',
  ],
  intercom: [
    'Open the Intercom Developer Hub and create a new app for your workspace',
    'Under Authentication, copy the access token',
    'Paste it below',
  ],
  mercury: [
    'Log in to Mercury and open Settings → API Tokens',
    'Create a token; "Read Only" is enough to see balances and transactions',
    'The token is shown only once. Paste it below',
  ],
  mixpanel: [
    'Log in to Mixpanel and open Organization Settings → Service Accounts',
    'Add a service account with access to your project. Its secret is shown only once',
    'The numeric project ID is at the top of Project Settings',
    'Set the region to "eu" for European data residency, otherwise leave "us"',
    'Paste all 3-4 fields below',
  ],
  ramp: [
    'Log in to Ramp as an admin and open Company → Developer',
    'Create an app with the client credentials grant and the read scopes that you want',
    'Copy its client ID and client secret',
    'Paste both below; leave Scope blank for sensible read defaults',
  ],
  loom: [
    'Log in to Loom as an admin of your workspace and open the settings for developers',
    'Create an access token that may read recordings and transcripts',
    'Paste it below',
  ],
  attio: [
    'Log in to Attio and open Workspace settings → Developers',
    'Create an access token that may read and write records, notes and tasks',
    'Paste it below',
  ],
  replicate: [
    'Log in to Replicate and open Account settings → API tokens',
    'Create a token. It begins with r8_',
    'Paste it below',
  ],
  trello: [
    'Open trello.com/power-ups/admin and create a Power-Up for your workspace',
    'Under API Key, generate a key',
    'Follow the link "Token" beside the key and allow the access',
    'Paste both values below',
  ],
  mailchimp: [
    'Log in to Mailchimp, click your picture and open Profile → Extras → API keys',
    'Create a key. Its end, such as -us21, names your data center',
    'Paste it below',
  ],
  datadog: [
    'Log in to Datadog and open Organization Settings → API Keys to create an API key',
    'Under Personal Settings → Application Keys, create an application key',
    'If your address is not app.datadoghq.com, enter its domain as the site',
    'Paste the keys below',
  ],
}
