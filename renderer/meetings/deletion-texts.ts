/** What the list of meetings and the page of a meeting say about its deletion. */
export const DELETION_TEXTS = {
  en: {
    question: 'Delete this meeting?',
    consequence: 'This removes its recording notes and transcript.',
    confirm: 'Delete',
    deleting: 'Deleting…',
    deleted: 'Meeting deleted',
    failed: "Couldn't delete this meeting.",
  },
  zh: {
    question: '删除这场会议？',
    consequence: '它的笔记、纪要和转写会一起删除。',
    confirm: '删除',
    deleting: '正在删除…',
    deleted: '会议已删除',
    failed: '没能删除这场会议。',
  },
}
