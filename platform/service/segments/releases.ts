import { setTimeout as sleep } from 'node:timers/promises'
import type { Call } from '../http/call'
import { Refusal, Reply, StreamedReply, json } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'

const binary = { 'Content-Type': 'application/octet-stream' }
const pieces = 50
const pieceTime = 100

function newest({ backend }: Call) {
  const { releases } = backend
  if (!releases.newest) throw new Refusal(404, '没有新版本', undefined, 404)
  return { releases, release: releases.newest }
}

async function* slowly(content: Buffer) {
  const length = Math.ceil(content.length / pieces)
  for (let at = 0; at < content.length; at += length) {
    yield content.subarray(at, at + length)
    await sleep(pieceTime)
  }
}

async function* byHalf(content: Buffer) {
  yield content.subarray(0, content.length >> 1)
  await sleep(pieceTime)
  throw new Error('the release breaks off, as it was published')
}

/** As the release was published: at once, slowly, not to its end, or damaged. */
function deliver(call: Call, content: Buffer) {
  const { delivery } = newest(call).release
  const headers = { ...binary, 'Content-Length': String(content.length) }
  if (call.received.method === 'HEAD') return new Reply(200, content, binary)
  if (delivery === 'slow') return new StreamedReply(slowly(content), headers)
  if (delivery === 'broken') return new StreamedReply(byHalf(content), headers)
  if (delivery === 'damaged') content[content.length >> 1]! ^= 1
  return new Reply(200, content, binary)
}

const installer = open(call => deliver(call, newest(call).releases.installer()))
const bundle = open(async call => deliver(call, await newest(call).releases.bundle()))
const feed = open(call => {
  const { releases } = newest(call)
  return json(releases.feed('zeq.deb', releases.installer()))
})

const packages: Routes = {
  'GET /publisher.json': open(call => json(call.backend.releases.trusted)),
  'GET /:line/linux/:arch/zeq.deb': installer,
  'GET /:line/mac/zeq.zip': bundle,
  'GET /:line/mac/:arch/zeq.zip': bundle,
  'GET /:line/latest.json': feed,
  'GET /:line/zeq.deb': installer,
}

/** The packages of the newest client. */
export const releasePackages = portal('/static/releases', packages)

const updates = open(call =>
  call.backend.releases.updateFor({ version: call.params.version, build: call.text('build') }),
)

/** Whether there is a newer client. */
export const releaseChecks = portal('/sorrel-ec-resource/rest/v1/pc-client', {
  'GET /:category/:version/updates': updates,
  'GET /:category/:version/ep/updates': updates,
})

function releaseFile(call: Call) {
  const { release } = newest(call)
  const path = call.received.path.split('/').slice(6).join('/')
  const content = release.files?.[`/${path}`]
  if (content === undefined) throw new Refusal(404, '文件不存在', undefined, 404)
  return deliver(call, Buffer.from(content))
}

/** The files of the newest client one by one; they lie up to five folders deep. */
export const releaseFiles = portal('/fe/pc-resource/:version/:build/:platform', {
  'GET /manifest.json': open(call => json(newest(call).releases.manifest())),
  ...Object.fromEntries(
    ['/:a/:b', '/:a/:b/:c', '/:a/:b/:c/:d', '/:a/:b/:c/:d/:e'].map(path => [
      `GET ${path}`,
      open(releaseFile),
    ]),
  ),
})
