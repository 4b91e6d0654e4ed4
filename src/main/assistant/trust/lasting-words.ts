const ENGLISH =
  /\b(?:remember|always|never|from now on|going forward|in (?:the )?future|(?:every|each) time|any ?more|no longer)\b/i
const CHINESE =
  /[记記](?:住|得|下|一下)|以[后後]|今[后後]|往[后後]|[从從](?:现在|現在|今)|每次|[总總]是|一直|永[远遠]|[别別]再|不要?再/

/** Whether the user says something that is to be remembered, or to hold from now on. */
export function speaksForGood(message: string): boolean {
  return ENGLISH.test(message) || CHINESE.test(message)
}
