// The forms for the keys of outside tools, by the name under which the vault stores the credential. A provider without a form
// needs only one key.

import type { ToolEntry } from './catalogue.ts'

export interface CredentialField {
  /** The name under which the tool's skill looks for the value. */
  key: string
  label: string
  placeholder: string
  /** The value is no secret, so it is always readable. */
  isPlain?: true
  isOptional?: true
  /** Only shown when the user asks for more fields. */
  isAdvanced?: true
  help?: string
}

const AZURE: CredentialField[] = [
  { key: 'client_id', label: 'Application (Client) ID', placeholder: 'Azure AD Client ID', isPlain: true },
  { key: 'client_secret', label: 'Client Secret', placeholder: 'Azure AD Client Secret' },
  { key: 'tenant_id', label: 'Tenant ID', placeholder: 'Azure AD Tenant ID', isPlain: true },
]

const FORMS: Record<string, CredentialField[]> = {
  reddit: [
    {
      key: 'client_id',
      label: 'Client ID',
      placeholder: 'Shown under your app name (e.g. abc123…)',
      isPlain: true,
    },
    { key: 'client_secret', label: 'Client Secret', placeholder: "The 'secret' value from your Reddit app" },
  ],
  twilio: [
    {
      key: 'account_sid',
      label: 'Account SID',
      placeholder: 'AC followed by 32 hexadecimal characters',
      isPlain: true,
    },
    { key: 'auth_token', label: 'Auth Token', placeholder: 'Your Twilio Auth Token' },
  ],
  shopify: [
    { key: 'store_domain', label: 'Store Domain', placeholder: 'your-store.myshopify.com', isPlain: true },
    { key: 'access_token', label: 'Admin API Access Token', placeholder: 'shpat_…' },
  ],
  confluence: [
    { key: 'domain', label: 'Site Domain', placeholder: 'your-company.atlassian.net', isPlain: true },
    { key: 'email', label: 'Email', placeholder: 'you@company.com', isPlain: true },
    { key: 'api_token', label: 'API Token', placeholder: 'Atlassian API token' },
  ],
  'microsoft-teams': AZURE,
  outlook: AZURE,
  supabase: [
    {
      key: 'project_url',
      label: 'Project URL',
      placeholder: 'https://your-project.supabase.co',
      isPlain: true,
    },
    { key: 'api_key', label: 'Service Role Key', placeholder: 'eyJ…' },
  ],
  n8n: [
    {
      key: 'base_url',
      label: 'n8n Instance URL',
      placeholder: 'https://n8n.your-company.com',
      isPlain: true,
    },
    { key: 'api_key', label: 'API Key', placeholder: 'n8n API key from Settings → API' },
  ],
  zendesk: [
    {
      key: 'subdomain',
      label: 'Subdomain',
      placeholder: 'your-company (from your-company.zendesk.com)',
      isPlain: true,
    },
    { key: 'email', label: 'Agent Email', placeholder: 'agent@company.com', isPlain: true },
    { key: 'api_token', label: 'API Token', placeholder: 'Zendesk API token' },
  ],
  obsidian: [
    {
      key: 'vault_path',
      label: 'Vault Path',
      placeholder: 'Leave blank to auto-detect, or /Users/you/Documents/MyVault',
      isPlain: true,
      isOptional: true,
      help: 'Leave blank to auto-detect your most recently opened Obsidian vault. Or paste the absolute path to the folder with a hidden .obsidian subfolder. Tilde (~/Documents/Vault) is supported.',
    },
    {
      key: 'base_url',
      label: 'Local REST API URL',
      placeholder: 'https://127.0.0.1:27124',
      isPlain: true,
      isOptional: true,
      isAdvanced: true,
    },
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: 'From Obsidian → Local REST API plugin settings',
      isOptional: true,
      isAdvanced: true,
    },
  ],
  jira: [
    {
      key: 'domain',
      label: 'Atlassian Site Domain',
      placeholder: 'your-company (from your-company.atlassian.net)',
      isPlain: true,
    },
    { key: 'email', label: 'Atlassian Email', placeholder: 'you@company.com', isPlain: true },
    { key: 'api_token', label: 'API Token', placeholder: 'Atlassian API token (from id.atlassian.com)' },
  ],
  mixpanel: [
    {
      key: 'project_id',
      label: 'Project ID',
      placeholder: 'Numeric, top of Project Settings page',
      isPlain: true,
    },
    {
      key: 'username',
      label: 'Service Account Username',
      placeholder: 'ombrel.a1b2c3.mp-service-account',
      isPlain: true,
    },
    {
      key: 'secret',
      label: 'Service Account Secret',
      placeholder: 'Shown once when you create the service account',
    },
    {
      key: 'region',
      label: 'Data Region',
      placeholder: 'us (default) or eu',
      isPlain: true,
      isOptional: true,
      help: "Pick whichever region your project's data lives in (US default; EU for european-residency projects).",
    },
  ],
  ramp: [
    { key: 'client_id', label: 'Client ID', placeholder: 'ramp_id_…', isPlain: true },
    { key: 'client_secret', label: 'Client Secret', placeholder: 'ramp_sec_…' },
    {
      key: 'scope',
      label: 'Scopes',
      placeholder: 'transactions:read users:read cards:read …',
      isPlain: true,
      isOptional: true,
      help: 'Space-separated. Defaults to read scopes for transactions / users / cards / departments / locations / reimbursements.',
    },
    {
      key: 'environment',
      label: 'Environment',
      placeholder: 'production (default) or demo',
      isPlain: true,
      isOptional: true,
    },
  ],
  trello: [
    { key: 'api_key', label: 'API Key', placeholder: '32-char hex from your Trello Power-Up', isPlain: true },
    { key: 'token', label: 'API Token', placeholder: 'Long token from the same page after authorizing' },
  ],
  mailchimp: [
    { key: 'api_key', label: 'API Key', placeholder: 'abc123…-us21 (the end is the data center)' },
    {
      key: 'dc',
      label: 'Data Center',
      placeholder: 'us1, us2, us21, eu1, …',
      isPlain: true,
      isOptional: true,
      help: 'Auto-detected from the API key suffix if you leave this blank.',
    },
  ],
  datadog: [
    { key: 'api_key', label: 'API Key', placeholder: '32-char hex from Org Settings → API Keys' },
    {
      key: 'app_key',
      label: 'Application Key',
      placeholder: '40-char hex from Personal Settings → App Keys',
    },
    {
      key: 'site',
      label: 'Site',
      placeholder: 'datadoghq.com (default), datadoghq.eu, us3.datadoghq.com',
      isPlain: true,
      isOptional: true,
    },
  ],
}

/** Returns the fields for a tool's credential. `hasSteps` says that the dialog shows where to get it. */
export function fieldsOf({ name, vaultProvider }: ToolEntry, hasSteps: boolean): CredentialField[] {
  const kind = hasSteps ? 'token' : 'API key'
  const onlyField = {
    key: 'api_key',
    label: hasSteps ? 'Token' : 'API Key',
    placeholder: `Paste your ${name} ${kind} here`,
  }
  return FORMS[vaultProvider!] ?? [onlyField]
}

/** Returns the text that the vault stores, or null when a value is missing. */
export function credentialOf({ vaultProvider }: ToolEntry, values: Record<string, string>): string | null {
  const form = FORMS[vaultProvider!]
  // The tool's skill sends such a key as it is, so nothing may stand around it.
  if (!form) return values.api_key?.trim() || null
  const filled = form.map((field) => ({ ...field, value: values[field.key]?.trim() ?? '' }))
  if (filled.some(({ value, isOptional }) => !value && !isOptional)) return null
  return JSON.stringify(Object.fromEntries(filled.flatMap(({ key, value }) => (value ? [[key, value]] : []))))
}
