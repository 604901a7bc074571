/*
 * Checks three helpers of the form without mounting it: how many chips fit, the tab of outside
 * people, and the choice of a photo. Service calls and the upload are replaced, so each test
 * decides when and how they answer. The photo test holds several uploads open at once and finishes
 * them out of order.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { ServiceError, serviceApi } from '#http'
import type { StoredPicture } from '#http/callbacks/files'
import { uploadGroupPhoto } from '#web/shared/pictures/groupPhoto'
import { countFitting } from './chipFitting'
import { buildOuterUserTabs } from './outerUserTabs'
import { useGroupPhoto } from './useGroupPhoto'

vi.mock(import('#web/shared/pictures/groupPhoto'), async original => ({
  ...(await original()),
  uploadGroupPhoto: vi.fn(),
}))

// Four names of 60 leave one out, while a single name of 900 still counts: where there are chips,
// at least one is shown.
it.each([
  [[60, 60, 60], 3],
  [[60, 60, 60, 60], 3],
  [[900], 1],
  [[900, 10], 1],
  [[], 0],
])('lets chips with names of %j px stand in the row', (widths, count) => {
  expect(countFitting(widths)).toBe(count)
})

it('offers outside people by their kinds, and loads those of a kind whenever it is opened', async () => {
  const failure = new ServiceError({ code: 5, message: '忙' })
  const kinds = vi.spyOn(serviceApi.contacts, 'getOuterUserType').mockResolvedValue(failure)
  const people = vi.spyOn(serviceApi.contacts, 'getOuterUsers').mockResolvedValue(failure)
  const asked = { tenantId: 't7', uuid: 'key' }
  // Neither a failed request nor a lacking tenant yields a tab, and the picker can open without
  // it.
  expect(await buildOuterUserTabs(asked)).toEqual([])
  expect(await buildOuterUserTabs({ uuid: 'key' })).toEqual([])

  kinds.mockResolvedValue({ dataList: [{ cateId: '11', cateName: '渠道伙伴' }] })
  const [tab] = await buildOuterUserTabs(asked)
  expect(tab).toMatchObject({ title: '外部人员', key: 'key', data: [{ deptId: '11', deptName: '渠道伙伴' }] })
  const answer = vi.fn()
  // A failed folder rejects with the service's own error and never calls answer; the next opening
  // asks afresh.
  await expect(tab!.onLoad!({ deptId: '11' }, answer)).rejects.toBe(failure)
  expect(answer).not.toHaveBeenCalled()
  people.mockResolvedValue([{ memberId: 3007 }])
  await tab!.onLoad!({ deptId: '11' }, answer)
  expect(people).toHaveBeenLastCalledWith({ tenantId: 't7', userType: '11' })
  expect(answer).toHaveBeenCalledWith([{ memberId: 3007 }])
})

it('takes the photo that was chosen last, and gives up one that cannot be read', async () => {
  const upload = vi.mocked(uploadGroupPhoto)
  // Holds the resolver of each upload in the order of their start, so the second can be finished
  // before the first.
  const answers: ((stored: StoredPicture) => void)[] = []
  upload.mockImplementation(() => new Promise(done => answers.push(done)))
  // useGroupPhoto registers a clean-up with onScopeDispose, which needs an active scope when no
  // component is there.
  const scope = effectScope()
  const { photo, uploadPhotoing, choosePhoto, isStored } = scope.run(useGroupPhoto)!
  const file = (type = 'image/png') => new File(['x'], 'a', { type })
  void choosePhoto(file('image/gif'))
  expect(uploadPhotoing.value).toBe(false)
  void choosePhoto(file())
  // Starts waiting during the first upload. The second choice keeps uploadPhotoing true, so the
  // wait lasts until the second picture is in.
  const stored = isStored()
  void choosePhoto(file())
  answers[1]!({ id: '2', bucketUrl: 'http://second' })
  expect([await stored, photo.value, uploadPhotoing.value]).toEqual([true, 'http://second', false])
  answers[0]!({ id: '1', bucketUrl: 'http://first' })
  // Gives the outdated upload time to run to its end; otherwise the next check would pass too
  // early.
  await new Promise(done => setTimeout(done))
  expect(photo.value).toBe('http://second')

  upload.mockRejectedValue(new Error('no picture'))
  void choosePhoto(file())
  // The failure leaves the earlier photo in place. As it did not change during the wait, isStored
  // says false.
  expect([await isStored(), photo.value, uploadPhotoing.value]).toEqual([false, 'http://second', false])
  expect(document.body.textContent).toContain('上传失败，请稍后重试')
  scope.stop()
})
