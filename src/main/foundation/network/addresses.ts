// The addresses of the hosted services that Ombrel uses. They are settings of the build. Developers can replace them
// with environment variables, which an application that was opened from the Finder doesn't have.

import build from '../../../shared/build-settings.json' with { type: 'json' }

function setting(name: string, hosted: string): string {
  return (process.env[name] || hosted).replace(/\/+$/, '')
}

/** Language models, usage, sync, sharing, team and error reports; also the sign-in page. */
export const GATEWAY_URL = setting('OMBREL_AI_GATEWAY_URL', build.gateway)
/** The web site: help, release notes, terms and the page that connects outside services. */
export const SITE_URL = setting('OMBREL_SITE_URL', build.site)
/** The hosted service that keeps the credentials of outside services. */
export const VAULT_URL = setting('OMBREL_VAULT_URL', build.vault)
/** The vault's public key. It isn't a secret, and the vault refuses requests without it. */
export const VAULT_PUBLIC_KEY = setting('OMBREL_VAULT_KEY', build.vaultKey)
/** Where the models for the search by meaning are fetched from. */
export const MODEL_HUB_URL = setting('OMBREL_MODEL_HUB_URL', 'https://huggingface.co')
/** The weather forecast, and the service that finds a place by its name. */
export const WEATHER_URL = setting('OMBREL_WEATHER_URL', 'https://api.open-meteo.com')
export const PLACES_URL = setting('OMBREL_PLACES_URL', 'https://geocoding-api.open-meteo.com')
/**
 * Where all pages and interfaces of Google are, if not at Google. Their hosts are then the beginning of the path, as in
 * `<address>/accounts.google.com/o/oauth2/auth`.
 */
export const GOOGLE_URL = setting('OMBREL_GOOGLE_URL', '')
