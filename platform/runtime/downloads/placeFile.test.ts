import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { placeFile } from './placeFile'

const memory = '/dev/shm'

it.runIf(existsSync(memory))('takes a file to another disk, however long its name is', async () => {
  const [here, there] = [memory, tmpdir()].map(folder => mkdtempSync(join(folder, 'place-'))) as [
    string,
    string,
  ]
  try {
    writeFileSync(join(here, 'a'), 'text')
    const place = join(there, `${'长'.repeat(80)}.txt`)
    expect(await placeFile(join(here, 'a'), place)).toBe(place)
    expect([readdirSync(here), readdirSync(there).length, readFileSync(place, 'utf8')]).toEqual([
      [],
      1,
      'text',
    ])
  } finally {
    for (const folder of [here, there]) rmSync(folder, { recursive: true })
  }
})
