import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { hasRandomName } from '#constant/fileNames'
import { type Release, isNewerRelease } from '#constant/releaseVersion'
import { download } from '#main/files/download'
import type { NetProxy } from '#main/netProxy'
import { digestOf } from '#main/update/digestOf'
import { Emitter } from '#runtime/emitter'

/** What a feed says of its newest package. */
export interface FeedRelease {
  version: string
  build: number | string
  /** From the feed's folder. */
  path: string
  size: number
  /** In Base64. */
  sha512: string
}

const isRelease = (value: unknown): value is FeedRelease => {
  const { version, path, sha512 } = (value ?? {}) as Partial<FeedRelease>
  return [version, path, sha512].every(text => typeof text === 'string' && text)
}

export interface FeedParts {
  running: Release
  /** For the packages. */
  folder: string
  netProxy: Pick<NetProxy, 'fetch' | 'dispatcherFor'>
  /** Throws for a package that must not be installed. */
  check: (path: string) => Promise<void>
  /** Hands a package over to what installs it, and ends the client. */
  install: (path: string) => Promise<void>
  /** Readies a package to be installed at the client's end, by what it answers. Only some systems can. */
  prepare?: (path: string) => Promise<() => void>
}

type FeedEvents = {
  error: [Error]
  checking: []
  available: [FeedRelease]
  notAvailable: [FeedRelease]
  progress: [{ percent: number; transferred: number; total: number }]
  downloaded: [FeedRelease]
  cancelled: [FeedRelease]
}

/** Follows a feed of whole packages: finds the newest, fetches it, and installs it. */
export class FeedUpdater extends Emitter<FeedEvents> {
  feedUrl = 'http://127.0.0.1:8080'
  /** Without being told to, where the system can. */
  installsAtEnd = true
  #ready: string | undefined
  #install: (() => void) | undefined
  /** Packages of earlier runs are of no use. */
  #cleared: Promise<void> | undefined

  constructor(private readonly parts: FeedParts) {
    super()
  }

  /** The newer release; nothing when there is none. Rejects when the feed cannot be read. */
  async check(): Promise<{ release: FeedRelease; cancellation: AbortController } | undefined> {
    this.emit('checking')
    const reply = await this.parts.netProxy.fetch(
      `${this.feedUrl.replace(/\/$/, '')}/latest.json?${Date.now()}`,
    )
    const release: unknown = reply.ok ? await reply.json() : undefined
    if (!isRelease(release)) throw new Error(`the feed answers ${reply.status} without a release`)
    if (!isNewerRelease(this.parts.running, release)) {
      this.emit('notAvailable', release)
      return
    }
    this.emit('available', release)
    return { release, cancellation: new AbortController() }
  }

  /** What fails on the way is told by its event. */
  async download(release: FeedRelease, { signal }: AbortController): Promise<void> {
    this.#ready = this.#install = undefined
    this.#cleared ??= this.#clear()
    // one that was cancelled may still be clearing up
    const path = join(this.parts.folder, randomUUID(), basename(release.path))
    try {
      await this.#cleared
      const url = new URL(release.path, `${this.feedUrl.replace(/\/$/, '')}/`).href
      const order = { id: randomUUID(), url, headers: {}, path, resume: false, keep: false, replaces: true }
      const outcome = await download(order, {
        dispatcher: await this.parts.netProxy.dispatcherFor(url),
        signal,
        onProgress: (transferred, total = release.size) =>
          this.emit('progress', { percent: total ? (100 * transferred) / total : 0, transferred, total }),
      })
      signal.throwIfAborted()
      if (outcome.state !== 'done') {
        const isOfNetwork = ['broken', 'unreachable'].includes(outcome.state)
        throw new Error(isOfNetwork ? 'socket hang up' : JSON.stringify(outcome))
      }
      if ((await digestOf(path, 'sha512', 'base64')) !== release.sha512)
        throw new Error('sha512 checksum mismatch')
      await this.parts.check(path)
      const install = await this.parts.prepare?.(path)
      signal.throwIfAborted()
      this.#ready = path
      this.#install = install
      this.emit('downloaded', release)
    } catch (error) {
      await rm(dirname(path), { recursive: true, force: true })
      if (signal.aborted) this.emit('cancelled', release)
      else this.emit('error', error as Error)
    }
  }

  async #clear() {
    const names = await readdir(this.parts.folder).catch(() => [])
    for (const name of names.filter(hasRandomName))
      await rm(join(this.parts.folder, name), { recursive: true, force: true })
  }

  /** The client has ended, and nobody asked for the package. */
  installAtEnd(): void {
    if (this.installsAtEnd) this.#install?.()
  }

  async quitAndInstall(): Promise<void> {
    const path = this.#ready
    this.#install = undefined
    try {
      if (!path) throw new Error('no package is ready')
      // it has lain on the disk since
      await this.parts.check(path)
      await this.parts.install(path)
    } catch (error) {
      this.emit('error', error as Error)
    }
  }
}
