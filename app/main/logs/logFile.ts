import { closeSync, fstatSync, mkdirSync, openSync, readSync, renameSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'

export const logLimits = { bytes: 10_485_760, backups: 2 }

/**
 * A file of lines that begins anew when it is full; the full ones stay as ".1", ".2" … Each line is one write, so
 * that it is there whole, whatever happens to the client right after.
 */
export class LogFile {
  #file: number | undefined
  #size = 0

  constructor(
    readonly path: string,
    private readonly limits = logLimits,
  ) {}

  write(line: string) {
    const bytes = Buffer.from(`${line}\n`)
    if (this.#file !== undefined && this.#size + bytes.length > this.limits.bytes) this.#turnOver()
    const file = (this.#file ??= this.#open(bytes.length))
    writeSync(file, bytes)
    this.#size += bytes.length
  }

  close() {
    if (this.#file !== undefined) closeSync(this.#file)
    this.#file = undefined
  }

  #open(next: number): number {
    mkdirSync(dirname(this.path), { recursive: true })
    const file = openSync(this.path, 'a+')
    this.#size = fstatSync(file).size
    if (this.#size && this.#size + next > this.limits.bytes) {
      closeSync(file)
      this.#turnOver()
      return this.#open(next)
    }
    const last = Buffer.alloc(1)
    // The machine went down in the middle of a line.
    if (this.#size && readSync(file, last, 0, 1, this.#size - 1) && last[0] !== 0x0a) {
      this.#size += writeSync(file, '\n')
    }
    return file
  }

  #turnOver() {
    this.close()
    for (let number = this.limits.backups; number > 0; number--) {
      const older = number === 1 ? this.path : `${this.path}.${number - 1}`
      try {
        renameSync(older, `${this.path}.${number}`)
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
      }
    }
  }
}
