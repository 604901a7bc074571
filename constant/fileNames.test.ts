import { expect, it } from 'vitest'
import { nameToSave } from './fileNames'

it.each([
  ['../a/b.txt', '.._a_b.txt'],
  ['..', '_'],
  ['.profile', '.profile'],
  ['报告. ', '报告'],
  ['con.txt', 'con_.txt'],
  ['LPT1', 'LPT1_'],
  ['console.log', 'console.log'],
  [`${'名'.repeat(100)}. 报告`, `${'名'.repeat(75)}. 报告`],
])('saves %j as %j, on every system', (name, saved) => expect(nameToSave(name)).toBe(saved))
