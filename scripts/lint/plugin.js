/*
 * Two lint rules that keep parts of the project apart. The first turns each import or re-export
 * into a pair of places, seen from the project's root, and reports whatever message the table of
 * rooms returns for them. The second reports code that takes the shell's bridges directly from
 * globalThis.
 */
import { readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { refusal } from './rooms.js'

const root = resolve(import.meta.dirname, '../..')
const { imports } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
/**
 * Longest start first, because the search takes the first alias that fits: a narrower one must
 * come before a wider one that begins alike.
 */
const aliases = Object.entries(imports)
  .map(([alias, target]) => ({ start: alias.split('*')[0], exact: !alias.includes('*'), target }))
  .sort((a, b) => b.start.length - a.start.length)

/** From the project's root, as the table of rooms writes it. */
const placeOf = path => relative(root, path).replaceAll(sep, '/')

/** Where an import leads, from the project's root; nothing for packages. */
function targetOf(file, source) {
  if (source.startsWith('.')) return placeOf(resolve(dirname(file), source))
  const alias = aliases.find(({ start, exact }) => (exact ? source === start : source.startsWith(start)))
  return alias?.target.replace('./', '').replace('*', source.slice(alias.start.length))
}

/** `import type {…}` and `import { type … }` leave nothing behind in the running code. */
function bringsTypesAlone({ importKind, exportKind, specifiers = [] }) {
  if (importKind === 'type' || exportKind === 'type') return true
  // A bare import has no specifiers but runs the module, hence the check of the length; one
  // specifier without type is enough to count as running code.
  return specifiers.length > 0 && specifiers.every(one => (one.importKind ?? one.exportKind) === 'type')
}

const importRooms = {
  create(context) {
    const check = node => {
      // An export of local names has no source, and a dynamic import may compute its own; neither
      // gives a path to judge.
      if (typeof node.source?.value !== 'string') return
      const to = targetOf(context.filename, node.source.value)
      const typeOnly = bringsTypesAlone(node)
      const message = to && refusal(placeOf(context.filename), to, typeOnly)
      if (message) context.report({ node, message })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

/** Names of the page's bridges. Pages ask and hear the shell through `common/shell.ts`. */
const bridges = ['korvane', 'renderer']

const shellDoor = {
  create(context) {
    const report = (node, name) =>
      context.report({ node, message: `'${name}' is the shell's: pages reach it through #common/shell` })
    return {
      MemberExpression(node) {
        const { object, property } = node
        if (object.name === 'globalThis' && bridges.includes(property.name)) report(node, property.name)
      },
      // Catches the bridges when they are unpacked, as in const { korvane } = globalThis. A rest
      // element has no key, so the name is read with care.
      VariableDeclarator({ id, init }) {
        if (init?.name !== 'globalThis' || id.type !== 'ObjectPattern') return
        for (const one of id.properties) if (bridges.includes(one.key?.name)) report(one, one.key.name)
      },
    }
  },
}

export default { meta: { name: 'korvane' }, rules: { rooms: importRooms, 'shell-door': shellDoor } }
