const drawings = import.meta.glob<string>('./pictures/records/*.svg', { eager: true, import: 'default' })

/** Pictures for records that have none of their own, by the name of the file: `recordPictures.workNotice`. */
export const recordPictures: Partial<Record<string, string>> = Object.fromEntries(
  Object.entries(drawings).map(([path, address]) => [path.replace(/.*\/|\.svg$/g, ''), address]),
)
