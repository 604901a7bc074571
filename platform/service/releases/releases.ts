import { createHash } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import type { Readable } from 'node:stream'
import type { Database } from 'better-sqlite3'
import { ZipFile } from 'yazl'
import { type Release, isNewerRelease } from '#constant/releaseVersion'
import { debianPackage } from './debianPackage'
import { Publisher } from './openpgp'

export interface NewRelease {
  version: string
  build?: number
  /** It must be installed. */
  forced?: boolean
  releaseNote?: string
  /** Bytes that its package has at least. */
  size?: number
  /** How its packages come: in about five seconds, only by half, or with a changed byte. */
  delivery?: 'slow' | 'broken' | 'damaged'
  /** What file updaters put into the application: path below the resources folder → content. */
  files?: Record<string, string | Buffer>
  /** The oldest client that may take the files alone: "8.5.2-11". */
  supportRange?: string
}

const notes = `<h3>新增</h3><ul><li>截图可以标注、打码后再发送</li><li>待办可以放到桌面上，随时查看</li></ul>
<h3>改进</h3><ul><li>启动更快，切换会话时不再闪动</li><li>网络不稳定时，图片和文件自动续传</li><li>@ 人时先列出最近聊过的成员</li></ul>
<h3>修复</h3><ul><li>外接屏幕拔掉后，窗口回到看得见的地方</li><li>长时间休眠后，未读数与手机端一致</li></ul>`

/** The key stays with the database, so that clients know it again. */
function loadPublisher(database: Database, now: number): Publisher {
  const stored = database
    .prepare<[], string>(`SELECT value FROM setting WHERE name = 'publisher'`)
    .pluck()
    .get()
  if (stored) return new Publisher(JSON.parse(stored) as ReturnType<typeof Publisher.create>)
  const created = Publisher.create(now)
  database.prepare(`INSERT INTO setting (name, value) VALUES ('publisher', ?)`).run(JSON.stringify(created))
  return new Publisher(created)
}

const groups: [name: string, paths: string[]][] = [
  ['updater', ['/app/update/']],
  ['main', ['/app/main/', '/app/assets/', '/app/process.env']],
  ['preload', ['/app/preload/', '/app/package.json']],
  ['renderers', ['/app/renderer/']],
]

/** The newest client, as its publisher offers it. Nothing is offered until a release is published. */
export class Releases {
  readonly publisher: Publisher
  newest: (NewRelease & { build: number }) | undefined

  constructor(
    database: Database,
    private readonly url: string,
    private readonly now: () => number,
  ) {
    this.publisher = loadPublisher(database, now())
  }

  /** What an installer lays down beside the client. */
  get trusted() {
    return { key: this.publisher.publicKey }
  }

  publish({ build = 1, ...release }: NewRelease): void {
    this.newest = { ...release, build }
  }

  /** What a client of that version and build is told. */
  updateFor(running: Release) {
    const { newest } = this
    if (!newest || !isNewerRelease(running, newest)) return { update: false }
    const { version, build, forced, releaseNote = notes } = newest
    return {
      update: true,
      updateType: forced ? 0 : 1,
      version,
      build,
      autoUpdateURL: `${this.url}/static/releases`,
      matchFilter: 'BelowReleasedVersionFilter',
      releaseNote,
      packageSize: newest.size ?? 1024,
    }
  }

  /** For Debian's package manager. */
  installer(): Buffer {
    const { version, build, size = 0 } = this.newest!
    const control = {
      Package: 'korvane',
      Version: `${version}-${build}`,
      Architecture: 'all',
      Maintainer: '星河科技 <release@xinghe.example>',
      Description: 'Korvane',
    }
    // hashes do not get smaller when they are packed
    const filling = Array.from({ length: Math.ceil(size / 32) }, (_, at) =>
      createHash('sha256').update(String(at)).digest(),
    )
    return debianPackage(control, { 'usr/share/korvane/release': Buffer.concat(filling) }, this.publisher)
  }

  /** A bundle for macOS. */
  async bundle(): Promise<Buffer> {
    const archive = new ZipFile()
    archive.addBuffer(Buffer.from(this.newest!.version), 'Korvane.app/Contents/version')
    archive.end()
    return buffer(archive.outputStream as Readable)
  }

  /** What whole-package updaters read first. */
  feed(file: string, content: Buffer) {
    const { version, build } = this.newest!
    const sha512 = createHash('sha512').update(content).digest('base64')
    return { version, build, path: file, size: content.length, sha512 }
  }

  /** Every file of the release, signed. */
  manifest() {
    const { version, build, files = {}, supportRange = '8.5.0-1' } = this.newest!
    const groupOf = (paths: string[]) => {
      const entries = Object.entries(files)
        .filter(([key]) => paths.some(path => (path.endsWith('/') ? key.startsWith(path) : key === path)))
        .map(([key, content]) => {
          const digest = createHash('sha256').update(content).digest('hex')
          return [key, { size: Buffer.byteLength(content), digest }] as const
        })
      return {
        size: entries.reduce((sum, [, { size }]) => sum + size, 0),
        files: Object.fromEntries(entries),
      }
    }
    const manifest = {
      version,
      buildVersion: build,
      supportRange,
      dateTime: new Date(this.now()).toISOString(),
      ...Object.fromEntries(groups.map(([name, paths]) => [name, groupOf(paths)])),
      publicPath: `${this.url}/fe/pc-resource/${version}/${build}/`,
    }
    return { ...manifest, signature: this.publisher.signatureText(JSON.stringify(manifest)) }
  }
}
