// The forms for the keys of outside tools, by the name under which the vault stores the credential. A provider without a form
// needs only one key.

import type { InterfaceLanguage, Texts } from '../../src/shared/interface-language.ts'
import type { ToolEntry } from './catalogue.ts'

/** A plain string is the same in all languages, such as the name that a value has on the tool's own pages. */
type Words = string | Texts

/**
 * The flags can only be true or left out. A field without flags is therefore a required secret
 * that is shown at once, so a new field is hidden and mandatory unless its entry says otherwise.
 */
interface FormField {
  /** The name under which the tool's skill looks for the value. */
  key: string
  /**
   * Still in all its languages here; fieldsOf picks one before the dialog sees it.
   */
  label: Words
  placeholder: Words
  /** The value is no secret, so it is always readable. */
  isPlain?: true
  /**
   * A blank value doesn't keep the form from being saved, and its key is then left out of the
   * stored JSON.
   */
  isOptional?: true
  /** Only shown when the user asks for more fields. */
  isAdvanced?: true
  /**
   * Needs a text for each language, since fieldsOf looks it up by language directly and doesn't
   * accept a plain string as it does for the label and the placeholder.
   */
  help?: Texts
}

/**
 * A field as the dialog receives it: the key and the flags are those of the form, while the words
 * are already reduced to one language. Without a help text in the form, `help` is undefined.
 */
export type CredentialField = Omit<FormField, 'label' | 'placeholder' | 'help'> & {
  label: string
  placeholder: string
  help?: string
}

/**
 * Two providers below share this one array, so a change here alters both of their forms. All three
 * values are required, and only the client secret is hidden while typing.
 */
const AZURE: FormField[] = [
  { key: 'client_id', label: 'Application (Client) ID', placeholder: 'Azure AD Client ID', isPlain: true },
  { key: 'client_secret', label: 'Client Secret', placeholder: 'Azure AD Client Secret' },
  { key: 'tenant_id', label: 'Tenant ID', placeholder: 'Azure AD Tenant ID', isPlain: true },
]

/**
 * Looked up by vaultProvider, not by the tool's id. An entry here also decides the stored format:
 * with a form the credential is a JSON object, even if only one value is filled in, and without
 * one it is the bare key. Adding or removing a form thus changes what the tool's skill has to
 * read. The order of the fields is the order on screen and in the JSON. A field marked isAdvanced
 * should be isOptional too, as both are below, or a hidden blank field would block saving.
 */
const FORMS: Record<string, FormField[]> = {
  reddit: [
    {
      key: 'client_id',
      label: 'Client ID',
      placeholder: {
        en: 'Shown under your app name (e.g. abc123…)',
        zh: '在你的应用名称下面（例如 abc123…）',
      },
      isPlain: true,
    },
    {
      key: 'client_secret',
      label: 'Client Secret',
      placeholder: { en: "The 'secret' value from your Reddit app", zh: '你的 Reddit 应用里的「secret」' },
    },
  ],
  twilio: [
    {
      key: 'account_sid',
      label: 'Account SID',
      placeholder: { en: 'AC followed by 32 hexadecimal characters', zh: 'AC 加 32 位十六进制字符' },
      isPlain: true,
    },
    {
      key: 'auth_token',
      label: 'Auth Token',
      placeholder: { en: 'Your Twilio Auth Token', zh: '你的 Twilio Auth Token' },
    },
  ],
  shopify: [
    {
      key: 'store_domain',
      label: { en: 'Store Domain', zh: '店铺域名' },
      placeholder: 'your-store.myshopify.com',
      isPlain: true,
    },
    { key: 'access_token', label: 'Admin API Access Token', placeholder: 'shpat_…' },
  ],
  confluence: [
    {
      key: 'domain',
      label: { en: 'Site Domain', zh: '站点域名' },
      placeholder: 'your-company.atlassian.net',
      isPlain: true,
    },
    { key: 'email', label: { en: 'Email', zh: '邮箱' }, placeholder: 'you@company.com', isPlain: true },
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
      label: { en: 'n8n Instance URL', zh: 'n8n 实例地址' },
      placeholder: 'https://n8n.your-company.com',
      isPlain: true,
    },
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: { en: 'n8n API key from Settings → API', zh: 'n8n 的 API key，在 Settings → API' },
    },
  ],
  zendesk: [
    {
      key: 'subdomain',
      label: { en: 'Subdomain', zh: '子域名' },
      placeholder: {
        en: 'your-company (from your-company.zendesk.com)',
        zh: 'your-company（取自 your-company.zendesk.com）',
      },
      isPlain: true,
    },
    {
      key: 'email',
      label: { en: 'Agent Email', zh: '客服邮箱' },
      placeholder: 'agent@company.com',
      isPlain: true,
    },
    { key: 'api_token', label: 'API Token', placeholder: 'Zendesk API token' },
  ],
  obsidian: [
    {
      key: 'vault_path',
      label: { en: 'Vault Path', zh: '仓库路径' },
      placeholder: {
        en: 'Leave blank to auto-detect, or /Users/you/Documents/MyVault',
        zh: '留空自动查找，或填 /Users/you/Documents/MyVault',
      },
      isPlain: true,
      isOptional: true,
      help: {
        en: 'Leave blank to auto-detect your most recently opened Obsidian vault. Or paste the absolute path to the folder with a hidden .obsidian subfolder. Tilde (~/Documents/Vault) is supported.',
        zh: '留空会自动找到你最近打开的 Obsidian 仓库。也可以粘贴含有隐藏文件夹 .obsidian 的那个文件夹的完整路径，支持 ~/Documents/Vault 这样的写法。',
      },
    },
    {
      key: 'base_url',
      label: { en: 'Local REST API URL', zh: 'Local REST API 地址' },
      placeholder: 'https://127.0.0.1:27124',
      isPlain: true,
      isOptional: true,
      isAdvanced: true,
    },
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: {
        en: 'From Obsidian → Local REST API plugin settings',
        zh: '在 Obsidian → Local REST API 插件设置里',
      },
      isOptional: true,
      isAdvanced: true,
    },
  ],
  jira: [
    {
      key: 'domain',
      label: { en: 'Atlassian Site Domain', zh: 'Atlassian 站点域名' },
      placeholder: {
        en: 'your-company (from your-company.atlassian.net)',
        zh: 'your-company（取自 your-company.atlassian.net）',
      },
      isPlain: true,
    },
    {
      key: 'email',
      label: { en: 'Atlassian Email', zh: 'Atlassian 邮箱' },
      placeholder: 'you@company.com',
      isPlain: true,
    },
    {
      key: 'api_token',
      label: 'API Token',
      placeholder: {
        en: 'Atlassian API token (from id.atlassian.com)',
        zh: 'Atlassian API token（在 id.atlassian.com 获取）',
      },
    },
  ],
  mixpanel: [
    {
      key: 'project_id',
      label: 'Project ID',
      placeholder: { en: 'Numeric, top of Project Settings page', zh: '数字，在 Project Settings 页面顶部' },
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
      placeholder: {
        en: 'Shown once when you create the service account',
        zh: '创建 service account 时显示一次',
      },
    },
    {
      key: 'region',
      label: { en: 'Data Region', zh: '数据区域' },
      placeholder: { en: 'us (default) or eu', zh: 'us（默认）或 eu' },
      isPlain: true,
      isOptional: true,
      help: {
        en: "Pick whichever region your project's data lives in (US default; EU for european-residency projects).",
        zh: '选择你的项目数据所在的区域（默认美国；数据存放在欧洲的项目选 EU）。',
      },
    },
  ],
  ramp: [
    { key: 'client_id', label: 'Client ID', placeholder: 'ramp_id_…', isPlain: true },
    { key: 'client_secret', label: 'Client Secret', placeholder: 'ramp_sec_…' },
    {
      key: 'scope',
      label: { en: 'Scopes', zh: '权限范围（Scopes）' },
      placeholder: 'transactions:read users:read cards:read …',
      isPlain: true,
      isOptional: true,
      help: {
        en: 'Space-separated. Defaults to read scopes for transactions / users / cards / departments / locations / reimbursements.',
        zh: '用空格分隔。默认包含交易、用户、卡片、部门、地点和报销的读取权限。',
      },
    },
    {
      key: 'environment',
      label: { en: 'Environment', zh: '环境' },
      placeholder: { en: 'production (default) or demo', zh: 'production（默认）或 demo' },
      isPlain: true,
      isOptional: true,
    },
  ],
  trello: [
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: {
        en: '32-char hex from your Trello Power-Up',
        zh: '你的 Trello Power-Up 里的 32 位十六进制字符',
      },
      isPlain: true,
    },
    {
      key: 'token',
      label: 'API Token',
      placeholder: {
        en: 'Long token from the same page after authorizing',
        zh: '授权后，同一页面上的一长串 token',
      },
    },
  ],
  mailchimp: [
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: { en: 'abc123…-us21 (the end is the data center)', zh: 'abc123…-us21（结尾是数据中心）' },
    },
    {
      key: 'dc',
      label: { en: 'Data Center', zh: '数据中心' },
      placeholder: 'us1, us2, us21, eu1, …',
      isPlain: true,
      isOptional: true,
      help: {
        en: 'Auto-detected from the API key suffix if you leave this blank.',
        zh: '留空时，会根据 API key 的结尾自动识别。',
      },
    },
  ],
  datadog: [
    {
      key: 'api_key',
      label: 'API Key',
      placeholder: {
        en: '32-char hex from Org Settings → API Keys',
        zh: '32 位十六进制字符，在 Org Settings → API Keys',
      },
    },
    {
      key: 'app_key',
      label: 'Application Key',
      placeholder: {
        en: '40-char hex from Personal Settings → App Keys',
        zh: '40 位十六进制字符，在 Personal Settings → App Keys',
      },
    },
    {
      key: 'site',
      label: { en: 'Site', zh: '站点' },
      placeholder: {
        en: 'datadoghq.com (default), datadoghq.eu, us3.datadoghq.com',
        zh: 'datadoghq.com（默认）、datadoghq.eu、us3.datadoghq.com',
      },
      isPlain: true,
      isOptional: true,
    },
  ],
}

/** Returns the fields for a tool's credential. `hasSteps` says that the dialog shows where to get it. */
export function fieldsOf(
  { name, vaultProvider }: ToolEntry,
  hasSteps: boolean,
  language: InterfaceLanguage,
): CredentialField[] {
  // For zh, a label such as { en: 'Email', zh: '邮箱' } gives 邮箱, while the plain string 'Client ID'
  // comes back unchanged in either language.
  const inLanguage = (words: Words) => (typeof words === 'string' ? words : words[language])
  // The record's type claims that each name has a form, but a provider without one gives
  // undefined, and the single field takes over. A tool that has no vaultProvider ends up there
  // too.
  const form = FORMS[vaultProvider!] ?? [onlyField(name, hasSteps)]
  // Taking the three texts out first leaves just the key and the flags in `field`. The result is
  // made of new objects, so the shared form definitions keep their texts in all languages for the
  // next call.
  return form.map(({ label, placeholder, help, ...field }) => ({
    ...field,
    label: inLanguage(label),
    placeholder: inLanguage(placeholder),
    help: help?.[language],
  }))
}

/**
 * Builds the field for a provider without a form. Its key must stay `api_key`, because
 * credentialOf reads that very name when it finds no form. With no flags set, the field is
 * required and hidden like a password.
 */
function onlyField(name: string, hasSteps: boolean): FormField {
  // This spelling stands inside the placeholder's sentence, apart from the label's own capitals.
  // For Perplexity with steps the result is "Paste your Perplexity token here", and for Airtable
  // without steps "Paste your Airtable API key here". The Chinese sentence takes the same English
  // word.
  const kind = hasSteps ? 'token' : 'API key'
  return {
    key: 'api_key',
    label: hasSteps ? 'Token' : 'API Key',
    placeholder: { en: `Paste your ${name} ${kind} here`, zh: `把你的 ${name} ${kind} 粘贴到这里` },
  }
}

/** Returns the text that the vault stores, or null when a value is missing. */
export function credentialOf({ vaultProvider }: ToolEntry, values: Record<string, string>): string | null {
  // Uses the same lookup as fieldsOf, so the fields on screen and the stored format follow from
  // one entry. Where fieldsOf falls back to its single field, this falls back to the bare key: '
  // pat123 ' becomes 'pat123', and '  ' becomes null.
  const form = FORMS[vaultProvider!]
  // The tool's skill sends such a key as it is, so nothing may stand around it.
  if (!form) return values.api_key?.trim() || null
  // Goes by the form and not by what was typed, so a value under a key that the form doesn't know
  // is dropped. A field never touched counts as an empty string, as does one with nothing but
  // spaces. Only the outer whitespace goes: ' "秘密" ' keeps its quotation marks, which
  // JSON.stringify then escapes.
  const filled = form.map((field) => ({ ...field, value: values[field.key]?.trim() ?? '' }))
  // One blank required field is enough for null. Jira with a domain and an email but no api_token
  // stops here, while Mailchimp with a blank `dc` goes on because that field is optional.
  if (filled.some(({ value, isOptional }) => !value && !isOptional)) return null
  // An empty list in place of a pair makes flatMap skip the field, so a blank optional value is
  // absent from the JSON and not stored as an empty string. { api_key: 'k-us21', dc: ' ' } gives
  // {"api_key":"k-us21"}. When all fields are optional and blank, as Obsidian allows, the result
  // is the text {} and not null, so such a form can be saved untouched.
  return JSON.stringify(Object.fromEntries(filled.flatMap(({ key, value }) => (value ? [[key, value]] : []))))
}
