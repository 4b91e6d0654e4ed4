/** The style sheet already stops animations for those who want less motion. Ask this before moving something by other means. */
export const wantsLessMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches
