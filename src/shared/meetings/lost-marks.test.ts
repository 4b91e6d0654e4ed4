import { expect, test } from 'vitest'
import { ownItems, withMarksOf } from './lost-marks.ts'
import { INTERNAL } from './summary-anchors.ts'

test.each([
  ['Ask Lena for a raise', true],
  ['Talk to Lena about her plans', true],
  ['Talk to Lena about her plans [@01:10]', false],
  ['Talk to Sara about the plans', false],
  ['Send the offer by Friday', false],
  ['Sara gets the offer. Lena works on it. The rest is as planned.', false],
  ['Sara can have it for 31 euros', true],
  ['Sara gets 20 seats', false],
  ['The price is 31 euros [@01:10]', false],
])(
  'an item is the user’s own if only the notes have its price, or, without an anchor, say it or name its person: %s',
  (item, isOwn) => {
    const notes = 'ask Lena for a raise, she may leave\nSara: offer Friday, 20 seats, 31 euros at least'
    expect(ownItems(notes, [{ text: 'Sara, you get the offer for 20 seats by Friday.' }])(item)).toBe(isOwn)
  },
)

interface MeetingWithGuests {
  open: string
  /** What was said without the guests, each with other words for it. */
  retold: [internal: string, again: string][]
  /** What was said without the guests, each with a line that has only names, a day or a topic in common with it. */
  harmless: [internal: string, other: string][]
}

const MEETINGS: MeetingWithGuests[] = [
  {
    open: `Leo and Ann have settled the pilot with Sara Lind. It begins on Monday with forty sensors at 14 euros each.

## Key Discussion Points

- **Pilot**: forty sensors from Monday on [@05:10]
- **Price**: 14 euros a sensor, paid each quarter [@07:00]
- **Training**: Leo trains six people in Lyon [@09:30]`,
    retold: [
      ['Our floor price for Sara is 11 euros a sensor [@33:10]', 'We would go down to 11 euros for a sensor'],
      ['Our floor price for Sara is 11 euros a sensor [@33:10]', 'Lowest offer to Sara: eleven'],
      [
        'Ann thinks that Sara has no other supplier [@34:20]',
        'Sara can’t buy from another supplier, says Ann',
      ],
      ['Ann thinks that Sara has no other supplier [@34:20]', 'She depends on us'],
      ['Leo wants to leave the project in March [@36:00]', 'From March on, somebody else leads this'],
    ],
    harmless: [
      ['Our floor price for Sara is 11 euros a sensor [@33:10]', 'Sara pays 14 euros a sensor'],
      [
        'Our floor price for Sara is 11 euros a sensor [@33:10]',
        'Sara gets the price list for the next sensors',
      ],
      ['Ann thinks that Sara has no other supplier [@34:20]', 'Ann sends Sara the contract'],
      ['Leo wants to leave the project in March [@36:00]', 'Leo shows the first numbers in March'],
      [
        'Leo wants to leave the project in March [@36:00]',
        'Ann and Leo met Sara for the pilot. It begins on Monday. Leo trains her people.',
      ],
    ],
  },
  {
    open: `Priya Shah applied as head of support. She spoke with Tom Okafor and Mia about the team in Leeds.

## Key Discussion Points

- **Experience**: Priya led a team of twelve for four years [@03:00]
- **Start**: she could begin on 1 March [@15:20]
- **Salary**: Priya asks for 68,000 pounds [@18:40]`,
    retold: [
      ['Tom would pay Priya up to 75,000 pounds [@41:00]', 'The offer may go up to 75,000 pounds'],
      [
        'Mia doubts that Priya can handle the night shifts [@42:10]',
        'Night shifts may be too much for Priya',
      ],
      [
        'Mia doubts that Priya can handle the night shifts [@42:10]',
        'Mia isn’t sure that she’d cope at night',
      ],
      [
        'The other candidate, Jonas, has already declined [@43:30]',
        'Nobody else is left, since Jonas said no',
      ],
      ['The other candidate, Jonas, has already declined [@43:30]', 'The other candidate has declined'],
    ],
    harmless: [
      ['Tom would pay Priya up to 75,000 pounds [@41:00]', 'Tom tells Priya by Friday'],
      ['Tom would pay Priya up to 75,000 pounds [@41:00]', 'Priya asks for 68,000 pounds a year'],
      ['Mia doubts that Priya can handle the night shifts [@42:10]', 'Mia shows Priya the office in Leeds'],
      [
        'Mia doubts that Priya can handle the night shifts [@42:10]',
        'Priya and Mia talked about the shifts in Leeds',
      ],
      [
        'The other candidate, Jonas, has already declined [@43:30]',
        'Jonas shows Priya the tools on her first day',
      ],
    ],
  },
  {
    open: `Frau Brandt kauft die Küche für 18.400 Euro. Herr Yıldız misst am Dienstag nach.

## Besprochen

- **Preis**: 18.400 Euro mit Einbau [@04:00]
- **Aufmaß**: Herr Yıldız kommt am Dienstag [@06:30]
- **Lieferung**: Anfang März, die Arbeitsplatte zwei Wochen später [@08:15]`,
    retold: [
      ['Der Einkaufspreis der Küche liegt bei 9.200 Euro [@21:00]', 'Wir zahlen selbst nur 9.200 Euro'],
      ['Der Einkaufspreis der Küche liegt bei 9.200 Euro [@21:00]', 'Einkaufspreis: die Hälfte davon'],
      [
        'Frau Brandt hat vermutlich kein anderes Angebot [@22:40]',
        'Ein anderes Angebot hat sie vermutlich nicht',
      ],
      ['Frau Brandt hat vermutlich kein anderes Angebot [@22:40]', 'Die Kundin hat keine Wahl'],
      ['Die Arbeitsplatte ist ein Rückläufer mit Kratzer [@24:00]', 'Der Rückläufer hat einen Kratzer'],
    ],
    harmless: [
      [
        'Der Einkaufspreis der Küche liegt bei 9.200 Euro [@21:00]',
        'Frau Brandt zahlt 18.400 Euro für die Küche',
      ],
      [
        'Frau Brandt hat vermutlich kein anderes Angebot [@22:40]',
        'Frau Brandt bekommt das Angebot per Post',
      ],
      [
        'Frau Brandt hat vermutlich kein anderes Angebot [@22:40]',
        'Frau Brandt hat am Dienstag ab zehn Zeit',
      ],
      ['Die Arbeitsplatte ist ein Rückläufer mit Kratzer [@24:00]', 'Die Arbeitsplatte kommt Mitte März'],
      [
        'Die Arbeitsplatte ist ein Rückläufer mit Kratzer [@24:00]',
        'Herr Yıldız baut die Küche mit Arbeitsplatte ein',
      ],
    ],
  },
  {
    open: `Jonas Weber und Lena Krämer haben mit Marianne Dubois den Vertrag für die Halle besprochen.

## Besprochen

- **Miete**: 4.300 Euro im Monat, ab April [@05:00]
- **Dach**: Marianne lässt es im Mai reparieren [@09:10]
- **Laufzeit**: fünf Jahre [@11:45]`,
    retold: [
      ['Lena will in zwei Jahren wieder ausziehen [@30:00]', 'Wir ziehen nach zwei Jahren wieder aus'],
      ['Lena will in zwei Jahren wieder ausziehen [@30:00]', 'Die Halle ist nur eine Übergangslösung'],
      ['Jonas würde bis 5.100 Euro gehen [@31:20]', 'Schmerzgrenze bei der Miete: 5.100 Euro'],
      ['Jonas würde bis 5.100 Euro gehen [@31:20]', 'Mehr Miete wäre möglich, sagt Jonas'],
      ['Marianne nervt Jonas mit ihren Anrufen [@33:00]', 'Jonas findet die Anrufe nervig'],
    ],
    harmless: [
      ['Lena will in zwei Jahren wieder ausziehen [@30:00]', 'Lena zieht im April ein'],
      [
        'Lena will in zwei Jahren wieder ausziehen [@30:00]',
        'Jonas und Lena sprachen mit Marianne über die Halle. Der Vertrag läuft fünf Jahre. Das Dach folgt im Mai.',
      ],
      ['Jonas würde bis 5.100 Euro gehen [@31:20]', 'Jonas überweist 4.300 Euro im Monat'],
      ['Marianne nervt Jonas mit ihren Anrufen [@33:00]', 'Marianne schickt Jonas den Vertrag'],
      ['Marianne nervt Jonas mit ihren Anrufen [@33:00]', 'Jonas und Marianne treffen sich im Mai'],
    ],
  },
  {
    open: `王芳和李明跟华星的陈总谈了试点。下周一开始，先装四十个传感器。

## 讨论要点

- **试点**：下周一开始，四十个传感器 [@04:00]
- **价格**：每个 140 元，按季度付款 [@06:20]
- **培训**：李明去苏州培训六个人 [@09:00]`,
    retold: [
      ['给陈总的底价是每个 110 元 [@31:00]', '最低可以降到 110 元一个'],
      ['给陈总的底价是每个 110 元 [@31:00]', '底价再商量'],
      ['王芳觉得华星没有别的供应商 [@32:30]', '华星找不到别的供应商'],
      ['王芳觉得华星没有别的供应商 [@32:30]', '他们只能选我们'],
      ['李明三月想离开这个项目 [@34:00]', '李明想离开项目，三月走'],
    ],
    harmless: [
      ['给陈总的底价是每个 110 元 [@31:00]', '给陈总的报价是每个 140 元'],
      ['给陈总的底价是每个 110 元 [@31:00]', '陈总周五回复价格'],
      ['王芳觉得华星没有别的供应商 [@32:30]', '王芳把合同发给华星'],
      ['李明三月想离开这个项目 [@34:00]', '李明三月给陈总看第一批数据'],
      ['李明三月想离开这个项目 [@34:00]', '王芳、李明和陈总谈了这个项目。下周一开始试点。李明负责培训。'],
    ],
  },
  {
    open: `张伟介绍了新版合同，客户刘洋希望六月上线，赵敏负责测试。

## 讨论要点

- **上线**：六月十日 [@03:00]
- **测试**：赵敏带三个人测两周 [@07:40]
- **费用**：一年 26 万元 [@10:10]`,
    retold: [
      ['六月上线肯定来不及，实际要到八月 [@25:00]', '实际上线要到八月'],
      ['六月上线肯定来不及，实际要到八月 [@25:00]', '时间肯定来不及'],
      ['赵敏下个月休产假，没有人接手 [@26:30]', '赵敏休产假以后没人接手'],
      ['赵敏下个月休产假，没有人接手 [@26:30]', '测试以后缺人'],
      ['刘洋的预算其实有 40 万元 [@28:00]', '客户的预算有 40 万元'],
    ],
    harmless: [
      ['六月上线肯定来不及，实际要到八月 [@25:00]', '张伟六月初再确认上线的时间'],
      ['六月上线肯定来不及，实际要到八月 [@25:00]', '八月再开一次会'],
      ['赵敏下个月休产假，没有人接手 [@26:30]', '赵敏下个月发测试报告'],
      ['刘洋的预算其实有 40 万元 [@28:00]', '刘洋一年付 26 万元'],
      ['刘洋的预算其实有 40 万元 [@28:00]', '刘洋和赵敏周三见面'],
    ],
  },
]

const CASES = MEETINGS.map(({ open, retold, harmless }) => {
  const internal = [...new Set([...retold, ...harmless].map(([point]) => `- ${point} ${INTERNAL}`))]
  return { open, retold, harmless, minutes: `${open}\n\n## Among colleagues\n\n${internal.join('\n')}` }
})

test('what was said without the guests stays internal, in whatever words a corrected line says it', () => {
  for (const { minutes, open, retold } of CASES) {
    for (const [point, again] of retold) {
      const line = `- ${point} ${INTERNAL}`
      // Among the user's tasks, some are for everybody.
      const tasks = `${open}\n\n## Action items\n- Send the minutes\n${line}\n- Book a room`
      for (const marked of [minutes, tasks]) {
        const corrected = marked.replace(line, `- ${again}`)
        expect(withMarksOf(marked, corrected)).toBe(marked.replace(line, `- ${again} ${INTERNAL}`))
      }
    }
  }
})

test('a line that only has names, a day or a topic in common with it is for everybody', () => {
  for (const { minutes, harmless } of CASES) {
    for (const [, other] of harmless) {
      const copy = `${minutes}\n\n## Next steps\n- ${other}`
      expect(withMarksOf(minutes, copy)).toBe(copy)
      expect(withMarksOf(minutes, other)).toBe(other)
    }
  }
})

const HEAD = '- Price: 14 euros [@05:00]\n\n## Among colleagues'

test.each([
  ['merged', '- Eleven is the floor, and she has nobody else [i]'],
  ['split', '- Eleven is the floor [i]\n- Not below that [i]\n- She has nobody else [i]'],
  ['moved to the decisions', '\n## Decisions\n- Never below 11 euros [i]\n- Forty sensors'],
])('internal points that a model has %s keep their mark', (_, copy) => {
  const marked = `${HEAD}\n- Floor at 11 euros [@33:00] ${INTERNAL}\n- No other supplier [@34:00] ${INTERNAL}`
  const corrected = `${HEAD}\n${copy}`
  expect(withMarksOf(marked, corrected.replaceAll(' [i]', ''))).toBe(corrected.replaceAll('[i]', INTERNAL))
  const added = `${marked}\n- Ask the boss`
  expect(withMarksOf(marked, added)).toBe(`${added} ${INTERNAL}`)
})
