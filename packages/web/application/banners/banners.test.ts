/*
 * Checks the limits for banner pictures and the banner form against a local service that records
 * what it gets. The browser's picture functions are stubbed, so `size` alone decides how large an
 * uploaded file seems to be. `isLost` makes changes fail and `isListed` decides whether the list
 * of banners can be had; together they play through a lost answer. `sent` gives the bodies of the
 * changes in their order, including those that were answered with an error.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectService, startRecorder } from '#http/testing/recorder'
import { hasBannerSize, refusalOf } from './bannerPicture'
import { useBannerForm } from './useBannerForm'

const picture = new File(['x'], 'a.png', { type: 'image/png' })
const address = 'https://f.example/new.jpg'

/** Changes are made, and their answers lost. */
let isLost = false
/**
 * `beforeEach` does not reset this one, nor `size`: a test that changes them has to set them back
 * itself.
 */
let isListed = true
const service = await startRecorder(({ path }) => {
  if (path.endsWith('/type/banner') && isLost) return { status: 503 }
  // Uploads and changes share this answer; only the list of banners gets another one below.
  if (!path.endsWith('/apply/banner')) return { body: { code: 0, data: { bucketUrl: address } } }
  return isListed ? { body: { code: 0, data: [{ id: 7, filePath: address }] } } : { status: 503 }
})
afterAll(() => service.stop())
const sent = () =>
  service.requests.filter(({ path }) => path.endsWith('/type/banner')).map(({ body }) => body)

let size = { width: 808, height: 144 }
beforeEach(() => {
  setActivePinia(createPinia())
  connectService(service.url)
  service.requests.length = 0
  isLost = false
  document.body.innerHTML = ''
  // `size` is read at each call, so a test can change it between two uploads.
  vi.stubGlobal('createImageBitmap', async () => ({ ...size, close() {} }))
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({ fillRect() {}, drawImage() {} })
      convertToBlob = async () => new Blob(['jpeg'])
    },
  )
})
afterEach(() => vi.unstubAllGlobals())

// The tolerance includes its edge: 813 is 5 px off 808 and passes, 814 is 6 px off and does not.
it('takes pictures of its size within 5 px, and files up to 1000 KB', () => {
  const sizes = [
    [813, 149],
    [803, 139],
    [814, 144],
    [808, 150],
  ] as const
  expect(sizes.map(([width, height]) => hasBannerSize({ width, height }))).toEqual([true, true, false, false])
  expect(refusalOf({ type: 'image/png', size: 1_024_000 })).toBeUndefined()
  expect(refusalOf({ type: 'image/png', size: 1_024_001 })).toBe('图片大小不超过1000k')
  expect(refusalOf({ type: 'image/svg+xml', size: 9 })).toBe('格式仅支持png和jpg')
})

it('needs a picture, and waits for one that is on its way', async () => {
  const { fault, upload, submit, adsPicture } = useBannerForm({ bannerlist: [] })
  expect(fault.value).toBe('')
  expect(await submit()).toBe(false)
  expect(fault.value).toBe('请上传广告图')
  size = { width: 900, height: 144 }
  await upload(picture)
  expect([adsPicture.value, document.body.textContent]).toEqual(['', expect.stringContaining('不符合')])
  size = { width: 808, height: 144 }
  // Not awaited on purpose: the upload marks itself as running before its first pause, so the
  // `submit` below is turned away without a fault and without a request.
  const uploading = upload(picture)
  expect(await submit()).toBe(false)
  await uploading
  expect([fault.value, sent()]).toEqual(['', []])
  expect(await submit()).toBe(true)
  expect(sent()).toEqual([{ type: 'add', id: '', url: '', filePath: address, title: '' }])
})

// The limit counts only for a form without `adsId`: with ten banners the first form is refused,
// while the one for banner 9 sends an update.
it('adds no eleventh banner, but still changes the tenth', async () => {
  const bannerlist = Array.from({ length: 10 }, (_, id) => ({ id: `${id}`, filePath: 'https://f.example/x' }))
  const given = { adsFilePath: 'https://f.example/x', adsUrl: 'a.example', bannerlist }
  expect(await useBannerForm(given).submit()).toBe(false)
  expect(document.body.textContent).toContain('最多只能添加10张广告图')
  expect(await useBannerForm({ ...given, adsId: '9' }).submit()).toBe(true)
  expect(sent()).toMatchObject([{ type: 'update', id: '9', url: 'a.example' }])
})

// The first `submit` fails because neither the change nor the list is answered. The second finds
// banner 7, which has the uploaded picture and is not in `bannerlist`, so it updates that one and
// adds none. The other form loses its answer too, but finds the banner in the list at once and
// counts as saved.
it('adds a banner once, though the answer is lost', async () => {
  const form = useBannerForm({ bannerlist: [{ id: '6', filePath: address }] })
  await form.upload(picture)
  isLost = true
  isListed = false
  expect(await form.submit()).toBe(false)
  isListed = true
  isLost = false
  expect(await form.submit()).toBe(true)
  isLost = true
  const other = useBannerForm({ adsFilePath: address, bannerlist: [] })
  expect(await other.submit()).toBe(true)
  expect(sent()).toMatchObject([{ type: 'add' }, { type: 'update', id: 7 }, { type: 'add' }])
})
