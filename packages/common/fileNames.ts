/** No name of a file that travels holds these: not every system takes them. */
export const forbiddenInNames = '\\/:*?"<>|'

/** The name as every system takes it. */
export const portableName = (name: string): string => name.replaceAll(/[\\/:*?"<>|]/g, '_')
