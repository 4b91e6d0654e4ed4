import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { useTool } from '../../../testing/turn.ts'
import type { Args } from '../tool.ts'
import { getWeather } from './weather.ts'

useFreshHome()
useLocalPrograms()

const ask = (args: Args) => useTool(getWeather, args)
const lisbon = { latitude: 38.7, longitude: -9.1, name: 'Lisbon', country: 'Portugal' }

const DAILY = {
  time: ['2026-10-29', '2026-10-30', '2026-10-31'],
  weather_code: [61, 56, null],
  temperature_2m_min: [11.6, -0.4, null],
  temperature_2m_max: [17.5, 3, 9],
  precipitation_probability_max: [20, 19, null],
}

test('the forecast has one line for each day', async () => {
  answer('GET /v1/search', { body: { results: [lisbon] } })
  answer('GET /v1/forecast', { body: { daily: DAILY } })
  expect(await ask({ place: ' Lisbon ', days: 2.6 })).toEqual({
    text: [
      'Forecast for Lisbon, Portugal:',
      '2026-10-29 (Thu): 12–18°C, light rain, rain 20%',
      '2026-10-30 (Fri): 0–3°C, unknown',
      '2026-10-31 (Sat): unknown',
    ].join('\n'),
    done: true,
  })
  expect(requests.map(({ route }) => route)).toEqual([
    'GET /v1/search?name=Lisbon&count=1&format=json',
    expect.stringMatching(
      /^GET \/v1\/forecast\?latitude=38\.7&longitude=-9\.1&.*&timezone=auto&forecast_days=3$/,
    ),
  ])
})

test.each<[string, unknown, string, number]>([
  ['上海', undefined, '&language=zh', 7],
  ['ニセコ', 30, '&language=ja', 14],
  ['Porto', -3, 'json', 1],
])(
  '%s is searched in its own language, and the number of days is kept within limits: %s',
  async (place, days, end, asked) => {
    answer('GET /v1/search', { body: { results: [{ ...lisbon, country: undefined }] } })
    answer('GET /v1/forecast', { body: { daily: DAILY } })
    expect((await ask({ place, days })).text).toContain('Forecast for Lisbon:\n')
    expect(requests[0]!.route.endsWith(end)).toBe(true)
    expect(requests[1]!.route).toContain(`forecast_days=${asked}`)
  },
)

test('the answer says what went wrong, and without a place no request is sent', async () => {
  const said = async (place: string) => {
    const { text, done } = await ask({ place })
    expect(done).toBe(false)
    return text
  }
  expect(await said(' ')).toBe('get_weather needs a place name.')
  expect(requests).toEqual([])
  answer('GET /v1/search', { body: {} }, { status: 503 }, { cuts: true }, { body: { results: [lisbon] } })
  answer('GET /v1/forecast', { body: { daily: { time: [] } } })
  expect(await said(' Xyz ')).toBe(`Couldn't find a place called "Xyz" — try the city's common name.`)
  expect(await said('Lisbon')).toContain('HTTP 503')
  expect(await said('Lisbon')).toContain("The weather service doesn't answer right now")
  expect(await said('Lisbon')).toBe('Forecast unavailable for that location right now.')
})
