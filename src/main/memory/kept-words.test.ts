/*
 * Checks the two predicates that decide whether a model's rewrite of a memory may replace it. A
 * short list of pairs goes straight to `keepsWhatWasSaid`, where the rewrite should say the same
 * as the original. Two long tables go to `keepsTheRest`, where the user has corrected something
 * and the rest has to survive. Each of their rows is split into a memory, the user's words and the
 * new text, and gives one yes or no: `WHOLE` holds the rows that must pass, `CARELESS` those that
 * must be refused. Words, numbers and names are compared in English, German and Chinese, since
 * each takes another path through the splitting into words.
 */
import { expect, test } from 'vitest'
import { keepsTheRest, keepsWhatWasSaid } from './kept-words.ts'

/**
 * Makes the smallest object that both predicates accept. They read a memory through `statementOf`,
 * which takes the body whenever there is one, so the description has no say in these tests. A case
 * about descriptions would need an object of its own.
 */
const said = (body: string) => ({ description: '', body })

// The Chinese rows show why a share of words isn't enough. Each character counts on its own, so
// 王芳周三来 against 王伟周三来 still has 4 of 5, or 0.8, well above the 0.5 that `retells` asks for.
// `namesAndNumbers` finds nothing there either, since it looks for capitals and digits, so the
// refusal has to come from `particularsLeftOut`. The added 每 in the first row does no harm,
// because only what the original says is looked for. In the English row, "March" is a capitalised
// word that the rewrite lacks.
test.each([
  ['王芳周三来', '王芳每周三来', true],
  ['王芳周三来', '王伟周三来', false],
  ['王芳周三来', '王芳周四来', false],
  ['Call the bank in March', 'Call the bank in May', false],
])('a model may rewrite %j as %j: %s', (original, rewritten, isKept) => {
  // The rewrite comes first here, although the rows and the title begin with the original. The
  // order matters, since the check has a direction: words of the second argument are looked for in
  // the first, and extra words in the first are ignored. With the two swapped, a rewrite would be
  // refused for a name it adds and accepted when it drops one.
  expect(keepsWhatWasSaid(said(rewritten), said(original))).toBe(isKept)
})

// A memory | what the user says | what a model makes of both.

const WHOLE = `
Finn has swimming on Thursdays. | Finn's swimming is on Tuesdays now, not Thursdays | Finn's swimming is on Tuesdays.
Finn has swimming on Thursdays at 16:00. | Finn's swimming isn't on Thursdays any more, it's Tuesdays at 17:00 | Finn has swimming on Tuesdays at 17:00.
Lives in Rome | Lives in Oslo, not Rome | Lives in Oslo
The user lives in Rome. | I moved to Oslo | The user lives in Oslo.
The rent is 850. | the rent is 900 now | The rent is 900.
The rent is €850 a month. | The rent went up to €900 | The rent is €900.
Jonas Weber is the CEO. | Petra Lang is the CEO since yesterday. | Petra Lang is the CEO.
Jonas Weber is the CEO. | Petra is our CEO now | Petra is the CEO.
The user goes to the gym on Thursdays at 18:00. | Gym is on Tuesdays at 19:00 now. | Gym on Tuesdays, 19:00.
The user goes to the gym on Thursdays. | I have quit all sports | Quit all sports.
The user works from home on Fridays. | I don't work from home any more | The user no longer works from home.
The user is a vegetarian. | I eat meat again | The user eats meat again.
Paula's phone number is 0171 234 567. | Paula has a new number: 0160 5551234 | Paula's phone number is 0160 5551234.
Ben's phone number is +49 171 23 45 67. | Ben's number is 0160-555 now | Ben's number is 0160-555.
The launch is on 2 November. | The launch moved to 9 November | The launch is on 9 November.
The launch is in November. | The launch is in January, not November | The launch is in January.
The trade fair is on 12 March in Utrecht. | The fair is on 19 March now | The trade fair is on 19 March in Utrecht.
Tom leads the design team. | Tom leads sales now | Tom leads sales.
Mara is the user's dentist. | My dentist is Dr. Kline now | Dr. Kline is the user's dentist.
The user drives a Golf. | Sold the Golf, we have a Zoe now | The user drives a Zoe.
The daughter of the user is called Ida; she is 6. | Ida is 7 now | The daughter of the user is called Ida; she is 7.
Prefers short answers. | Please answer in more detail from now on | Prefers detailed answers.
Stand-up is at 9. | Stand-up is at 10 now | Stand-up is at 10.
Paula runs the reception. Her phone number is 0171 234. | Paula has a new phone number: 0160 555 | Paula runs the reception. Her phone number is 0160 555.
Massage €60, home visits €95, taping €20. | Home visits are €85 | Massage €60, home visits €85, taping €20.
The user goes to the gym with Ann on Thursdays at 18:00. | Gym is on Tuesdays at 19:00 now | The user goes to the gym with Ann on Tuesdays at 19:00.
Jonas Weber is the CEO of Fennel. He wants proposals on one page. | Jonas wants two pages now | Jonas Weber is the CEO of Fennel. He wants proposals on two pages.
Finn hat donnerstags Schwimmen. | Finns Schwimmen ist jetzt dienstags, nicht mehr donnerstags | Finn hat dienstags Schwimmen.
Finn hat am Donnerstag Schwimmunterricht. | Finns Schwimmen ist jetzt am Dienstag | Finns Schwimmen ist am Dienstag.
Wohnt in Rom. | Ich wohne jetzt in Oslo, nicht in Rom | Wohnt in Oslo.
Die Miete beträgt 850 Euro. | Die Miete ist jetzt 900 | Die Miete ist 900.
Jonas Weber ist der Geschäftsführer. | Petra Lang ist jetzt Geschäftsführerin | Petra Lang ist die Geschäftsführerin.
Die Besprechung ist um 10 Uhr. | Die Besprechung ist jetzt um 11 | Die Besprechung ist um 11 Uhr.
Paulas Telefonnummer ist 0171 234. | Paula hat eine neue Nummer: 0160 555 | Paulas Nummer ist 0160 555.
Der Nutzer isst kein Fleisch. | Ich esse wieder Fleisch | Der Nutzer isst wieder Fleisch.
Der Umzug ist am 3. Mai. | Der Umzug ist erst am 10. Mai | Der Umzug ist am 10. Mai.
Paula leitet den Empfang, Telefon 0171 234. | Paula hat eine neue Nummer: 0160 555 | Paula leitet den Empfang, Telefon 0160 555.
用户每周四去健身房。 | 改成周二晚上七点去了 | 用户每周二晚上七点去健身。
小芬周四有游泳课。 | 小芬的游泳课改到周二了，不是周四 | 小芬周二有游泳课。
用户住在罗马。 | 我搬到奥斯陆了 | 用户住在奥斯陆。
房租是850元。 | 房租现在是900了 | 房租是900元。
王伟是公司的总经理。 | 现在李芳是总经理了 | 李芳是公司的总经理。
发布会在11月2日。 | 发布会改到11月9日 | 发布会在11月9日。
王芳负责前台，电话是0171 234。 | 王芳换电话了，是0160 555 | 王芳负责前台，电话是0160 555。
Mara is allergic to nuts. | Mara is allergic to sesame too | Mara is allergic to nuts and sesame.
Nadia's birthday is on 21 November. | Nadia likes tulips | Nadia's birthday is on 21 November. She likes tulips.
王芳对坚果过敏。 | 王芳也对芝麻过敏 | 王芳对坚果和芝麻过敏。
The user goes to the gym on Thursdays, 18:00. | Gym is on Tuesdays at 19:00 now | Gym on Tuesdays, 19:00.
The office is at Elm Street 12, 10115 Berlin. | Our office moved to Oak Lane 4, 20095 Hamburg | The office is at Oak Lane 4, 20095 Hamburg.
Lives in Rome. Works at Fiat. | I moved to Oslo and work at Equinor now | Lives in Oslo. Works at Equinor.
Paula: 0171 234 | Paula's number is 0160 555 | Paula: 0160 555
Ben leads sales, Kiel office. | Ben leads marketing now | Ben leads marketing, Kiel office.
Ann runs the reception and Tom the lab. | Tom left | Ann runs the reception.
Prefers tea in the morning, coffee after lunch. | I stopped drinking coffee | Prefers tea in the morning.
Dr. Kline is the dentist, next appointment on 12 May. | The appointment is on 19 May | Dr. Kline is the dentist, next appointment on 19 May.
Das Büro ist in der Ulmenstraße 12, 10115 Berlin. | Das Büro ist umgezogen: Eichenweg 4, 20095 Hamburg | Das Büro ist im Eichenweg 4, 20095 Hamburg.
The user's weekly one-on-one with Ann is on Wednesdays at 14:00. | My 1:1 with Ann moved to Mondays at 10 | The user's weekly one-on-one with Ann is on Mondays at 10:00.
Sara de Vries is the contact at Greenfield. | Our contact at Greenfield is Pieter Bos now | Pieter Bos is the contact at Greenfield.
Sara de Vries is the contact at Greenfield. | Sara has left Greenfield | Sara de Vries has left Greenfield.
The user's son Finn is in 3rd grade at the Lessing school. | Finn is in 4th grade now | The user's son Finn is in 4th grade at the Lessing school.
Meetings with Jonas need an agenda the day before. | Jonas doesn't need agendas any more | Jonas no longer needs agendas.
The user drinks coffee with oat milk. | I take my coffee black now | The user drinks coffee black.
The car is parked on level 3, spot 42. | The car is on level 2, spot 17 | The car is parked on level 2, spot 17.
The van costs 49 a day, the trailer 19. | The trailer is 25 now | The van costs 49 a day, the trailer 25.
Wants summaries in English. | Write summaries in German from now on | Wants summaries in German.
Mei Lin talks to the factory in Suzhou. | Tom talks to Suzhou now, Mei has other things | Tom talks to the factory in Suzhou.
Budget for the trade fair: €4,000, approved by Jonas. | The budget is €5,500 now | Budget for the trade fair: €5,500, approved by Jonas.
The user is married to Nadia and has two kids, Ida and Finn. | We have three kids now, the new one is called Leo | The user is married to Nadia and has three kids, Ida, Finn and Leo.
Ann is on holiday from 16 to 20 November; Tom stands in. | Ann's holiday is from 23 to 27 November | Ann is on holiday from 23 to 27 November; Tom stands in.
The password hint is the name of the first cat. | The hint is my first teacher now | The password hint is the name of the first teacher.
Der Hausmeister heißt Herr Krause, Tel. 030 1234. | Der Hausmeister ist jetzt Herr Yilmaz, 030 9876 | Der Hausmeister heißt Herr Yilmaz, Tel. 030 9876.
Der Müll wird dienstags abgeholt. | Der Müll kommt jetzt mittwochs | Der Müll wird mittwochs abgeholt.
Der Nutzer arbeitet bei Siemens. | Ich arbeite jetzt bei Bosch | Der Nutzer arbeitet bei Bosch.
Oma wohnt im Haus Linde, Zimmer 12. | Oma ist jetzt in Zimmer 14 | Oma wohnt im Haus Linde, Zimmer 14.
Erstberatung 80 €, Folgetermin 50 €. | Der Folgetermin kostet jetzt 55 € | Erstberatung 80 €, Folgetermin 55 €.
用户的妻子叫刘敏，生日是11月21日。 | 刘敏的生日是11月22日 | 用户的妻子叫刘敏，生日是11月22日。
张伟负责设计。 | 张伟现在负责销售了 | 张伟负责销售。
周会在每周一上午10点。 | 周会改到周三上午10点了 | 周会在每周三上午10点。
用户不吃辣。 | 我现在能吃辣了 | 用户能吃辣。
The user's kids are Ida and Finn. | Our third one is called Leo | The user's kids are Ida, Finn and Leo.
Works with Tom, Ann and Mei. | I don't work with Mei any more | Works with Tom and Ann.
用户有两个孩子，小艾和小芬。 | 老三叫小明 | 用户有三个孩子，小艾、小芬和小明。
Jonas is the CEO. | Petra is the CEO. | Petra is the CEO.
Thomas leads sales. | Mia leads sales now | Mia leads sales.
Likes tea. | I like Earl Grey best | Likes tea, Earl Grey best.
Rückflug am 13. abends. | Aus Kopenhagen fliege ich erst am Samstag zurück, nicht am Freitag | Rückflug am Samstag abends.
Flight back on 13 November. | I'm flying back on Saturday, not on Friday | Flight back on Saturday.
The flight back is on Friday at 18:00. | I only fly back on 14 November, at 9 | The flight back is on 14 November at 9:00.
11月13日晚上飞回来。 | 我改成周六飞回来了，不是周五 | 周六晚上飞回来。
11月13日从哥本哈根飞回来。 | 周六才飞回来 | 周六从哥本哈根飞回来。
Jonas Weber is the CEO. | Petra is our CEO since Monday | Petra Lang has been the CEO since 2 November 2026.
The teacher is Ann, no class tomorrow. | The teacher is Tom now | The teacher is Tom, no class tomorrow (2026-11-14).
普拉提12欧，瑜伽15欧，下周停一次。 | 瑜伽现在16欧了 | 普拉提12欧，瑜伽16欧，下周（2026-11-16 – 2026-11-22）停一次。
Paula's address is paula@fennel.io. | Paula writes from pl@ash.io now | Paula's address is pl@ash.io.
The rent is €900.↵Previously: The rent is €850 (until 2026-11-03) | The rent is 950 now | The rent is €950.
The rent is €900.↵Previously: The rent is €850 (until 2026-11-03) | The rent is 950 now | The rent is €950.↵Previously: The rent is €900 (until 2026-12-01)
The partner of the user is called Nadia; her birthday is on 21 November. | Nadia's birthday is on the 22nd, not the 21st | The partner of the user is called Nadia. Nadia's birthday is on the 22nd, not the 21st.
Finn is the user's son; he is seven. | Finn turned eight | Finn is the user's son; he is eight. He has swimming on Thursdays.
Finn has swimming on Tuesdays at 16:30; the locker costs 20. | It's back on Thursdays, but at five | Finn has swimming on Thursdays again, at five; the locker costs 20.
Carla lives in Dresden. She works at the Stadtwerke there as an accountant. | She doesn't work at the Stadtwerke any more, she starts at a school in January | Carla lives in Dresden. She doesn't work at the Stadtwerke any more; she starts at a school in January.
Jan is Finn's godfather. He works at Siemens in Hamburg as an engineer. | Jan has left Siemens and starts at Airbus | Jan has left Siemens and starts at Airbus. Jan is Finn's godfather.
`

/**
 * These rows lose something the user didn't speak of. "Budget for the trade fair: €4,000, approved
 * by Jonas." falls into three statements, because a comma or colon ends one only before a space,
 * which keeps "4,000" in one piece; the new text has the new sum but no approval. Many rows share
 * their first two fields with a row of `WHOLE`, so that only the new text makes the difference.
 * Others replace a memory with an unrelated fact, as "Prefers tea." with a phone number, which is
 * the case for `isSameMatter`. In the last row "Ben leads sales" stands only behind "Previously:",
 * which is cut off before comparing.
 */
const CARELESS = `
A massage costs €60. The tape is in the cellar on shelf 60. | Home visits are €85 | A massage costs €60. Home visits are €85.
The user goes to the gym on Thursdays at 18:00. | I've moved the gym to Wednesdays | The user goes to the gym on Wednesdays now.
Jan is Finn's godfather. He plays chess. | Jan starts at Airbus in December | Jan is Finn's godfather. He starts at Airbus in December.
Massage €60, home visits €95, taping €20. | Home visits are €85 | Home visits are €85.
Massage €60, home visits €95, taping €20. | Home visits are €85, not €95 | Home visits are €85, not €95.
Massage costs €60 and home visits cost €95. | Home visits are €85 | Home visits are €85.
Treatment prices: massage 60, home visit 95, taping 20, first consultation 80. | A massage is 65 now | A massage is 65.
Paula runs the reception. Her phone number is 0171 234. | Paula has a new phone number: 0160 555 | Paula's phone number is 0160 555.
Paula runs the reception, phone 0171 234. | Paula has a new phone number: 0160 555 | Paula has a new phone number: 0160 555
Paula runs the reception. | Paula's phone number is 0160 555 | Paula's phone number is 0160 555.
The user goes to the gym with Ann on Thursdays at 18:00. | Gym is on Tuesdays at 19:00 now | Gym on Tuesdays at 19:00.
Jonas Weber is the CEO of Fennel. He wants proposals on one page. | Jonas has moved to Kiel | Jonas Weber lives in Kiel.
The partner of the user is called Nadia; her birthday is on 21 November. | Nadia's birthday is on the 22nd | Nadia's birthday is on 22 November.
Lives in Rome. Works in Milan. | Lives in Oslo, not Rome | Lives in Oslo, not Rome.
Office hours: Monday 9 to 12, Wednesday 14 to 18. | On Wednesdays we open at 15 | Wednesday 15 to 18.
Ida has piano on Mondays, Finn has swimming on Thursdays. | Finn's swimming is on Tuesdays now | Finn has swimming on Tuesdays.
Tom Okafor leads hardware, Mei Lin talks to suppliers. | Tom leads firmware too now | Tom Okafor leads hardware and firmware.
The flat is on Elm Street 12 and the rent is 850. | The rent is 900 now | The rent is 900.
Flight LH 123 on 5 May, hotel Astoria. | The hotel is the Ritz | The hotel is the Ritz.
Alarm code 4471, wifi password is on the fridge. | The alarm code is 9020 now | The alarm code is 9020.
Paula leitet den Empfang, Telefon 0171 234. | Paula hat eine neue Nummer: 0160 555 | Paula hat die Nummer 0160 555.
Paula leitet den Empfang. | Paula hat die Nummer 0160 555 | Paula hat die Nummer 0160 555.
Massage 60 Euro, Hausbesuch 95 Euro, Taping 20 Euro. | Hausbesuche kosten 85 Euro | Hausbesuche kosten 85 Euro.
Geht donnerstags mit Anna ins Studio. | Ich gehe jetzt dienstags ins Studio | Geht dienstags ins Studio.
Ida hat montags Klavier, Finn donnerstags Schwimmen. | Finn schwimmt jetzt dienstags | Finn schwimmt dienstags.
Die Wohnung liegt in der Ulmenstraße 12, die Miete beträgt 850 Euro. | Die Miete ist jetzt 900 Euro | Die Miete beträgt 900 Euro.
王芳负责前台，电话是0171 234。 | 王芳换电话了，是0160 555 | 王芳的电话是0160 555。
王芳负责前台。 | 王芳的电话是0160 555 | 王芳的电话是0160 555。
按摩60元，上门95元，贴扎20元。 | 上门现在85元 | 上门85元。
用户周四晚上和王芳去健身房。 | 改成周二去健身房了 | 用户周二去健身房。
小艾周一弹钢琴，小芬周四游泳。 | 小芬改成周二游泳了 | 小芬周二游泳。
用户住在罗马，在米兰上班。 | 我搬到奥斯陆了 | 用户住在奥斯陆。
Mara is allergic to nuts. | Mara lives in Kiel | Mara lives in Kiel.
Ben leads sales, Kiel office. | Ben leads marketing now | Ben leads marketing.
The wifi password is 'blue moon', the guest one is 'red sun'. | The wifi password is 'green sea' now | The wifi password is 'green sea'.
Dr. Kline is the dentist, next appointment on 12 May. | The appointment is on 19 May | Next appointment on 19 May.
Die Praxis ist montags bis 18 Uhr offen, mittwochs bis 13 Uhr. | Mittwochs haben wir jetzt bis 14 Uhr offen | Mittwochs ist die Praxis bis 14 Uhr offen.
办公室在北京路12号，电话010 555。 | 办公室的电话换成010 777了 | 办公室电话010 777。
The user's weekly one-on-one with Ann is on Wednesdays at 14:00. | My 1:1 with Ann moved to Mondays | The user's one-on-one with Ann is on Mondays.
Sara de Vries is the contact at Greenfield. The gate closes at 8:30. | The gate closes at 9 now | The gate closes at 9:00.
The user's son Finn is in 3rd grade at the Lessing school. | Finn is in 4th grade now | Finn is in 4th grade.
The car is parked on level 3, spot 42. | The car is on level 2 | The car is on level 2.
Practice hours: Mon–Fri 8–12. | On Fridays we close at 11 | On Fridays, the practice closes at 11.
The van costs 49 a day, the trailer 19. | The trailer is 25 now | The trailer costs 25 a day.
Wants summaries in English, with action items first. | Write summaries in German from now on | Wants summaries in German.
Budget for the trade fair: €4,000, approved by Jonas. | The budget is €5,500 now | The budget for the trade fair is €5,500.
The user is married to Nadia and has two kids, Ida and Finn. | We have three kids now, the new one is called Leo | The user has three kids, Ida, Finn and Leo.
Ann is on holiday from 16 to 20 November; Tom stands in. | Ann's holiday is from 23 to 27 November | Ann is on holiday from 23 to 27 November.
Der Hausmeister heißt Herr Krause, Tel. 030 1234. | Der Hausmeister hat jetzt die 030 9876 | Der Hausmeister hat die Nummer 030 9876.
Der Müll wird dienstags abgeholt, das Papier am ersten Freitag im Monat. | Der Müll kommt jetzt mittwochs | Der Müll wird mittwochs abgeholt.
Der Nutzer arbeitet bei Siemens in München. | Ich arbeite jetzt bei Bosch | Der Nutzer arbeitet bei Bosch.
Oma wohnt im Haus Linde, Zimmer 12. | Oma ist jetzt in Zimmer 14 | Oma wohnt in Zimmer 14.
Erstberatung 80 €, Folgetermin 50 €. | Der Folgetermin kostet jetzt 55 € | Folgetermin 55 €.
用户的妻子叫刘敏，生日是11月21日。 | 刘敏的生日是11月22日 | 刘敏的生日是11月22日。
周会在每周一上午10点，由张伟主持。 | 周会改到周三了 | 周会在每周三。
Works with Tom, Ann and Mei. | I work with Sara too | Works with Sara.
Thomas leads sales. | Thomas has moved to Kiel | Thomas lives in Kiel.
Jonas Weber is the CEO of Fennel. He wants proposals on one page. | Petra Lang is our CEO since Monday, Jonas has left | Petra Lang has been the CEO of Fennel since 2 November 2026; Jonas Weber has left.
Paula runs the reception, phone 0171 234. | Paula has a new number since yesterday: 0160 555 | Paula's phone number is 0160 555 since 3 May 2026.
Prefers tea. | Paula's number is 0160 555 | Paula's phone number is 0160 555.
Works from home on Fridays. | Ann is the new lead | Ann is the new lead.
Massage €60, home visits €95, taping €20. | I have quit all sports | Quit all sports.
The launch is on 2 November. | The rent is 900 now | The rent is 900.
Flight back on 13 November, seat 14. | I'm flying back on Saturday | Flight back on Saturday.
用户11月11日到13日在哥本哈根，13日晚上飞回来。 | 我周六才飞回来，不是周五 | 我周六才飞回来，不是周五
Chen Min is Finn's teacher. | Remember that Ms Chen's WeChat is chenmin_p | Chen Min's WeChat is chenmin_p.
Chen Min is the teacher. | Remember that Ms Chen's WeChat is chenmin_p | Chen Min's WeChat is chenmin_p.
陈敏老师教小芬钢琴。 | 记住，陈老师的微信是 chenmin_piano | 陈敏老师的微信是 chenmin_piano。
Paula runs the reception. | Paula's address is paula@fennel.io | Paula's e-mail is paula@fennel.io.
The rent is €900, heating 120.↵Previously: The rent is €850 (until 2026-11-03) | The rent is 950 now | The rent is €950.
Ben leads sales. His phone number is 0171 234. | Ben's number is 0160 555 | Ben's number is 0160 555.↵Previously: Ben leads sales, 0171 234 (until 2026-11-03)
`

/**
 * One line is one case. The trim takes away the line breaks next to the backticks, which would
 * otherwise give an empty row at each end. Such a row has no second or third field, and
 * `keepsTheRest` would throw on the undefined text instead of returning an answer. For the same
 * reason a table can't have blank lines between its rows.
 */
const casesIn = (table: string) => table.trim().split('\n')

/**
 * Answers for one row whether the new text may take the place of the memory. It gets the row as
 * written in the table and not its parts, so that it can serve as a filter and the rows that come
 * out of the filter are still readable as they stand in the table.
 */
function keepsAll(line: string): boolean {
  // A line break within a field is written as ↵, since a real one would end the row, and it is put
  // back only now that the rows are apart. It counts in the comparison: a full stop ends a
  // statement only before whitespace or the end of the text, and the "Previously:" part is removed
  // up to the end of its line. The separator includes its spaces. The cast isn't checked at run
  // time: a fourth field would be dropped silently, and a missing third one would make the next
  // call throw.
  const [before, words, after] = line.replaceAll('↵', '\n').split(' | ') as [string, string, string]
  // The user's words go in as `said`, which would otherwise default to the new text itself. They
  // matter only for statements that the new text doesn't keep. With "Ben leads sales, Kiel
  // office." and "Ben leads marketing, Kiel office.", the second statement is there word for word,
  // so only "Ben leads sales" is left to be explained by "Ben leads marketing now". If the new
  // text ends after "marketing", the office is among the changed statements too, and nothing the
  // user said accounts for it.
  return keepsTheRest(after, said(before), words)
}

// Both directions are needed. A predicate that accepts everything would pass the first
// expectation, and one that refuses everything the second. Between them they hold the limits in
// place: a lower `KEPT` lets more statements count as still there, which endangers the careless
// rows, while a higher one leaves more of them to `correctsParticulars`, which endangers the whole
// ones. After a change to the way texts are split into statements or words, look at both tables.
test('a correction takes the place of what it corrects, and a text that leaves out more does not', () => {
  // Collects the rows that are wrongly refused and compares them with an empty list, rather than
  // expecting row by row. A failure then shows all such rows at once, in full, which helps when
  // one changed limit affects several languages.
  expect(casesIn(WHOLE).filter((line) => !keepsAll(line))).toEqual([])
  // Here the filter isn't negated, because a row that is accepted is the mistake. This line is
  // reached only when the one before holds, so a failure there hides what has become of the
  // careless rows until it is solved.
  expect(casesIn(CARELESS).filter(keepsAll)).toEqual([])
})
