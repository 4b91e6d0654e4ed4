const ANIMAL_FILES = import.meta.glob<string>('./animals/*.png', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** The address of each animal's picture, by the animal's name. */
export const ANIMAL_AVATARS = new Map(
  Object.entries(ANIMAL_FILES).map(([file, url]) => [file.replace(/^.*\/|\.png$/g, ''), url]),
)
