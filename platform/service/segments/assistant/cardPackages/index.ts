/*
 * Bundles the source files of the company's own cards as raw text and hands them out by card id.
 */
import type { PackageFiles } from '../../packages'
import lunch from './lunch.js?raw'
import route from './route.svg?raw'
import shuttle from './shuttle.js?raw'
import shuttleStyle from './shuttle.css?raw'
import team from './team.js?raw'

/** By these the assistant's answers name the company's own cards. */
export const cardIds = { lunch: '2026122801', shuttle: '2026122802', team: '2026122803' }

const packages: Record<string, PackageFiles> = {
  [cardIds.lunch]: { 'index.js': lunch },
  [cardIds.team]: { 'index.js': team },
  [cardIds.shuttle]: { 'index.js': shuttle, 'index.css': shuttleStyle, 'route.svg': route },
}

/**
 * Only own keys count, so an id such as "constructor" gives undefined and not something inherited
 * from Object.
 */
export const cardPackage = (id: string): PackageFiles | undefined =>
  Object.hasOwn(packages, id) ? packages[id] : undefined
