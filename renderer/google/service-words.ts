/*
 * Holds the words for Google's services and for the result of checking one of them. The setup
 * panel also takes the order of its service buttons from the keys of `SERVICE_LABELS`, so moving
 * an entry there moves a button.
 */
import type { GoogleServiceCheck } from '../../src/shared/contract/google.ts'
import type { GoogleService } from '../../src/shared/google-services.ts'
import type { Texts } from '../../src/shared/interface-language.ts'

/** The names where it is clear that all of them are Google's. */
export const SERVICE_LABELS: Record<GoogleService, string> = {
  gmail: 'Gmail',
  calendar: 'Calendar',
  drive: 'Drive',
  docs: 'Docs',
  sheets: 'Sheets',
}

/**
 * The record is keyed by the contract's states, so a state added there fails to compile until it
 * has words here.
 */
export const CHECK_WORDS: Texts<Record<GoogleServiceCheck['state'], string>> = {
  en: {
    ok: 'working',
    'api-off': 'API off',
    expired: 'sign-in expired',
    'no-scope': 'not allowed at sign-in',
    'not-signed-in': 'not signed in',
    unreachable: "can't reach Google",
    error: 'not answering',
  },
  zh: {
    ok: '正常',
    'api-off': 'API 没开',
    expired: '登录已过期',
    'no-scope': '登录时没有允许',
    'not-signed-in': '未登录',
    unreachable: '连不上 Google',
    error: '没有回应',
  },
}
