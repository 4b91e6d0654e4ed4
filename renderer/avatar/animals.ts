const ANIMAL_FILES = import.meta.glob<string>('./animals/*.png', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** Maps the name of each animal to the address of its picture. */
export const ANIMAL_AVATARS = new Map(
  Object.entries(ANIMAL_FILES).map(([file, url]) => [file.replace(/^.*\/|\.png$/g, ''), url]),
)
