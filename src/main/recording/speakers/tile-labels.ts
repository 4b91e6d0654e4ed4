// Reads the labels that meeting applications write on the tiles of the participants.

/** Labels that are never the name of a person. */
const GENERIC_SPEAKER =
  /^(?:video|audio|screen|share|content|speaker|active speaker|participant|unknown|you|me|视频|音频|共享|屏幕)$/i
/** Labels of the browser itself, around the meeting. */
const BROWSER_CHROME =
  /^(?:control your music|media controls?|bookmarks?|extensions?|downloads?|new tab|reading list|side panel)\b/i

const OWN_TILE = /^(.{1,60}?)\s*[(（]\s*(?:you|me|你|我|您)(?=[\s,，、)）])[^)）]*[)）]$/i

/** Returns the user's name when the label is that of their own tile, such as "Maya Lindqvist (You, presenting)". */
export function selfTileName(label: string): string | null {
  const name = OWN_TILE.exec(label.trim())?.[1]?.trim()
  return name && !name.includes(':') ? name : null
}

export function isSpeakerName(label: string): boolean {
  return !GENERIC_SPEAKER.test(label.trim())
}

export function isParticipantName(label: string): boolean {
  return isSpeakerName(label) && !BROWSER_CHROME.test(label.trim())
}
