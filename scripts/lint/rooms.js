/**
 * The import table: which rooms a room's code may import from. Anything else is an error.
 * Types may also cross from the shell to the pages, so that a page knows the actions it calls.
 */
const shared = ['constant']
const kit = ['constant', 'packages/common', 'packages/locales', 'persistent_src/httpServices']
const messaging = [...kit, 'packages/im/client', 'packages/im/database', 'packages/im/cache']
const feature = [...messaging, 'packages/web/base', 'packages/web/shared']

export const rooms = {
  constant: [],
  'platform/runtime': shared,
  'platform/sdk': shared,
  'app/main': ['constant', 'platform/runtime', 'platform/sdk'],
  'app/update': ['constant', 'platform/runtime', 'app/main'],
  'app/preload': shared,
  'packages/locales': shared,
  'packages/common': ['constant', 'packages/locales'],
  'persistent_src/httpServices': ['constant', 'packages/common'],
  'packages/im/client': kit,
  'packages/im/database': [...kit, 'packages/im/client'],
  'packages/im/cache': [...kit, 'packages/im/client', 'packages/im/database'],
  'packages/web/base': messaging,
  'packages/web/shared': [...messaging, 'packages/web/base'],
  'packages/web/app': ['packages/web/*', ...feature],
  'packages/web/chat': [...feature, 'packages/web/message'],
  'packages/web/*': feature,
  'app/renderer/vpa': feature,
  'app/renderer': ['packages/web/*', ...feature],
}

/** Rooms whose types, and nothing else, any page may import. */
const typeRooms = ['app/main', 'app/preload']

/** These may import from every room, and no other code imports them. */
const free = ['platform/service', 'scripts', 'bench', 'e2e']

const names = Object.keys(rooms).sort((a, b) => b.length - a.length)

/** The room that a path from the project's root lies in: 'packages/web/login' for a feature. */
export function roomOf(path) {
  const feature = /^packages\/web\/[^/]+(?=\/)/.exec(path)
  if (feature) return feature[0]
  return [...names, ...free].find(name => path.startsWith(`${name}/`))
}

const allows = (list, room) =>
  list.some(entry => entry === room || (entry === 'packages/web/*' && room.startsWith('packages/web/')))

/** Why the import is refused, or nothing. */
export function refusal(from, to, typeOnly) {
  const source = roomOf(from)
  const target = roomOf(to)
  if (
    !source ||
    !target ||
    source === target ||
    free.includes(source) ||
    /\.(test|bench)\.ts$|\/testing\//.test(from)
  )
    return
  if (free.includes(target)) return `nothing imports ${target}`
  const isPage = !/^(app\/(main|update)|platform|constant)/.test(source)
  if (typeOnly && isPage && typeRooms.includes(target)) return
  const list = rooms[source] ?? rooms['packages/web/*']
  if (!allows(list, target)) return `${source} may not import from ${target}`
}
