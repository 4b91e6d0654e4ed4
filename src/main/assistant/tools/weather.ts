// The tool for weather forecasts. They come from Open-Meteo, which needs no account.

import { WEEKDAYS } from '../../../shared/dates/calendar-words.ts'
import { atLocal, isDay } from '../../../shared/dates/days.ts'
import { errMsg } from '../../../shared/text.ts'
import { list, record, text, texts, trimmed } from '../../../shared/untrusted.ts'
import { CHINESE_CHARACTER, KANA } from '../../../shared/words/east-asian.ts'
import { PLACES_URL, WEATHER_URL } from '../../foundation/network/addresses.ts'
import { did, didNot, howMany, objectWith, type Tool } from '../tool.ts'

const TIMEOUT_MS = 8000
const USUAL_DAYS = 7
const MOST_DAYS = 14
/** In percent. A lower chance of rain is not mentioned. */
const LIKELY_RAIN = 20

/** The names of the WMO weather codes. */
const CONDITIONS: Record<number, string> = {
  0: 'clear',
  1: 'mostly clear',
  2: 'partly cloudy',
  3: 'overcast',
  45: 'fog',
  48: 'rime fog',
  51: 'light drizzle',
  53: 'drizzle',
  55: 'heavy drizzle',
  61: 'light rain',
  63: 'rain',
  65: 'heavy rain',
  66: 'freezing rain',
  67: 'heavy freezing rain',
  71: 'light snow',
  73: 'snow',
  75: 'heavy snow',
  77: 'snow grains',
  80: 'light showers',
  81: 'showers',
  82: 'violent showers',
  85: 'snow showers',
  86: 'heavy snow showers',
  95: 'thunderstorm',
  96: 'thunderstorm w/ hail',
  99: 'thunderstorm w/ heavy hail',
}

export const getWeather: Tool = {
  name: 'get_weather',
  description:
    'Multi-day weather forecast for a city or place (Open-Meteo, works worldwide, any language place name). Use it when the user asks about the weather, or when an upcoming trip makes it relevant.',
  parameters: objectWith(['place'], {
    place: { type: 'string', description: 'A city or place name' },
    days: { type: 'number', description: 'Forecast days, 1-14 (default 7)' },
  }),
  writes: false,
  async run(args, { signal }) {
    const place = trimmed(args.place)
    // The longest names are shorter, and no other text is for a weather service.
    if (!place || place.length > 90) return didNot('get_weather needs a place name.')
    try {
      const found = await findPlace(place, signal)
      if (!found) return didNot(`Couldn't find a place called "${place}" — try the city's common name.`)
      const lines = await forecast(found, howMany(args.days, USUAL_DAYS, MOST_DAYS), signal)
      if (lines.length === 0) return didNot('Forecast unavailable for that location right now.')
      const name = [found.name, found.country].map((part) => text(part)).filter(Boolean)
      return did([`Forecast for ${name.join(', ')}:`, ...lines].join('\n'))
    } catch (error) {
      return didNot(`The weather service doesn't answer right now (${errMsg(error)}).`)
    }
  },
}

async function findPlace(name: string, signal: AbortSignal): Promise<Record<string, unknown> | null> {
  const language = languageOf(name)
  const search = { name, count: '1', format: 'json', ...(language && { language }) }
  const [place] = list((await ask(`${PLACES_URL}/v1/search`, search, signal)).results)
  return place ? record(place) : null
}

/** The service only finds a name in Chinese or Japanese letters if it is told that language. */
function languageOf(name: string): string {
  if (new RegExp(`[${KANA}]`).test(name)) return 'ja'
  return CHINESE_CHARACTER.test(name) ? 'zh' : ''
}

/** One line for each day. */
async function forecast(
  { latitude, longitude }: Record<string, unknown>,
  days: number,
  signal: AbortSignal,
): Promise<string[]> {
  const wanted = {
    latitude: text(latitude),
    longitude: text(longitude),
    daily: 'weather_code,temperature_2m_max,temperature_2m_min,precipitation_probability_max',
    timezone: 'auto',
    forecast_days: `${days}`,
  }
  const daily = record((await ask(`${WEATHER_URL}/v1/forecast`, wanted, signal)).daily)
  const valueOn = (at: number) => (field: string) => list(daily[field])[at]
  return texts(daily.time).flatMap((day, at) => (isDay(day) ? dayLine(day, valueOn(at)) : []))
}

function dayLine(day: string, value: (field: string) => unknown): string {
  const [low, high] = [value('temperature_2m_min'), value('temperature_2m_max')]
  const rain = value('precipitation_probability_max')
  const parts = [
    typeof low === 'number' && typeof high === 'number' && `${Math.round(low)}–${Math.round(high)}°C`,
    CONDITIONS[value('weather_code') as number] ?? 'unknown',
    typeof rain === 'number' && rain >= LIKELY_RAIN && `rain ${rain}%`,
  ]
  return `${day} (${WEEKDAYS[new Date(atLocal(day)).getDay()]}): ${parts.filter(Boolean).join(', ')}`
}

async function ask(
  address: string,
  wanted: Record<string, string>,
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  const response = await fetch(`${address}?${new URLSearchParams(wanted)}`, {
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
  })
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return record(await response.json())
}
