const colours = [
  { backgroundColor: '#F2D0B6', nameColor: '#B92100' },
  { backgroundColor: '#C7D4E8', nameColor: '#021F50' },
  { backgroundColor: '#C8ECED', nameColor: '#255E5E' },
  { backgroundColor: '#DBE1D5', nameColor: '#303E20' },
  { backgroundColor: '#F8EACD', nameColor: '#705106' },
  { backgroundColor: '#D6D4E8', nameColor: '#2A2457' },
] as const

/** A person without a picture has a colour of its own. */
export const getColorByName = (name: string) => colours[(name.charCodeAt(0) || 0) % colours.length]!

/** The end of a name, by characters: some take two units. */
export const nameFilter = (name = '', useTwoStr = false): string =>
  Array.from(name.trim())
    .slice(useTwoStr ? -2 : -1)
    .join('')
    .trim()

/** A picture that stands for having none. */
export const isOwnPhoto = (address?: string): boolean => Boolean(address) && !address!.includes('default')
