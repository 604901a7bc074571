/** The pictures that records show. The page hands their addresses in; an absent one is an empty text. */
const names = [
  // those whose photo is missing
  'person',
  'publicAccount',
  // built-in accounts
  'device',
  'aiAssistant',
  'builtInAssistant',
  'spaceAssistant',
  'todo',
  'workNotice',
  'alarmNotice',
  'mailNotice',
  'feedNotice',
  'groupNotice',
  'systemNotice',
  'spaceNotice',
  'group',
  // what messages are about
  'file',
  'business',
  'project',
  'schedule',
  'mail',
  'businessCard',
  'announcement',
  'task',
  'approval',
  'redPacket',
  'vote',
  'diary',
  'headlines',
] as const

export type CachePictures = Record<(typeof names)[number], string>

export const picturesOf = (given: Partial<CachePictures> = {}) =>
  Object.fromEntries(names.map(name => [name, given[name] ?? ''])) as CachePictures
