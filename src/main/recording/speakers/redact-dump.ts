// Removes private words from what the windows of the meeting applications hold, before that is written into the file
// for support. The windows may show a chat, captions and what somebody is typing: only the length of such texts is
// kept. Chats and captions are plain text there, while the tiles of the participants have labels.

const INPUT_ROLE = /^AX(?:TextArea|TextField|SearchField|SecureTextField|ComboBox)$/
const TEXT_ROLE = /^AX(?:StaticText|Heading|Link)$/
/** Words that stand beside a participant's name on the screen. */
const STATE_WORDS =
  /\b(?:active|speaker|speaking|speaks|talking|talks|(?:un)?muted?|computer|audio|video|camera|host|organi[sz]er|is|on|off|you|me)\b|正在|讲话|发言|说话|静音|主持人?|麦克风|摄像头|我|你/gi
/** Words in labels that may say who speaks or who is there. */
const MARKER_CANDIDATE = /speak|talk|muted?|video|organi[sz]er|\bhost\b|讲话|发言|说话|静音|主持/i
const CHATTY_TEXT =
  /\b\d{1,2}:\d\d(?:\s*[ap]m)?\b(?=.*\S)|\b(?:message|chat|typing|replied|says?)\b|消息|聊天|正在输入|[.!?]\s+\S|[。！？]\s*\S/is
/** Texts with such words are removed even when they are short. */
const SECRET = /pass(?:word|code|phrase|wort)|\b(?:pwd|pin|pw)\b|secret|token|密码|密碼|口令|验证码|驗證碼/i
const MAX_SHORT_CHATTY_CHARS = 20
const MAX_TEXT_CHARS = 40
const MAX_MARKER_CHARS = 120

/**
 * Returns a line of the dump as it may be kept. `people` are the participants, whose names may stay. With `keepLabels`,
 * longer labels stay, too: this is for a dump in which no mark of a speaker was recognised, since one of these labels
 * may be that mark.
 */
export function redactDumpLine(line: string, people: string[] = [], keepLabels = false): string {
  if (line.startsWith('===') || line.startsWith('(')) return line
  const [, role, text] = /^\[([^\]]*)\] (.*)$/s.exec(line) ?? []
  if (role === undefined || text === undefined) {
    return line.length <= MAX_TEXT_CHARS && !SECRET.test(line) ? line : hidden(line)
  }
  const isWritten = TEXT_ROLE.test(role) && !isStateOf(people, text)
  const isPrivate = isWritten || INPUT_ROLE.test(role) || SECRET.test(text)
  const isChatty = text.length > MAX_SHORT_CHATTY_CHARS && CHATTY_TEXT.test(text)
  if (isPrivate || isChatty) return `[${role}] ${hidden(text)}`
  if (MARKER_CANDIDATE.test(text)) return `[${role}] ${clipped(text)}`
  const isShort = text.length <= (keepLabels ? MAX_MARKER_CHARS : MAX_TEXT_CHARS)
  return `[${role}] ${isShort ? text : hidden(text)}`
}

/** Whether a text says nothing but who is there and what they are doing, such as "Talking: Tomas Berg". */
function isStateOf(people: string[], text: string): boolean {
  if (text.length > MAX_MARKER_CHARS) return false
  const rest = people.reduce((left, name) => left.replaceAll(name, ' '), text)
  return !/[\p{L}\p{N}]/u.test(rest.replace(STATE_WORDS, ' '))
}

function hidden({ length }: string): string {
  return `<redacted ${length} chars>`
}

function clipped(text: string): string {
  if (text.length <= MAX_MARKER_CHARS) return text
  return `${text.slice(0, MAX_MARKER_CHARS)}… <${text.length} chars>`
}
