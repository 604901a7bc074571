/*
 * Runs `validateFilesForAction` against a stubbed lookup of powers, with a real store and the real
 * dialogs in the document. Each test names files by the keys of `powers`, and checks either what
 * the promise settles with or what the page shows.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { FilePowers } from '#http/file'
import { serviceApi } from '#http'
import { connectStore, useCommonStore } from '#web/base'
import { validateFilesForAction } from './validateFilesForAction'

let powers: Record<string, FilePowers>

beforeEach(() => {
  document.body.replaceChildren()
  setActivePinia(createPinia())
  connectStore()
  // Has to come before the new spy, which it would otherwise remove again.
  vi.restoreAllMocks()
  vi.spyOn(serviceApi.file, 'batchGetPowersByFids').mockImplementation(async () => powers)
  powers = {
    free: { powers: [2] },
    secret: { powers: [2], sensitiveFlag: 1 },
    uncopied: { powers: [2], copyProtectionFlag: 1 },
    kept: { powers: [2], downloadProtectionFlag: 1 },
  }
})

const file = (fid: string) => ({ fid, type: 'pdf' })
/**
 * Without the alert, one refused file is enough to reject, so an array of fids means that all may
 * go and a string is the refusal text.
 */
const ask = (action: '下载' | '转发' | '转存', ...fids: string[]) =>
  validateFilesForAction({ toValidateData: fids.map(file), action, showAlert: false }).then(
    ({ validateData }) => validateData.map(({ fid }) => fid),
    ({ permissionInfo }) => permissionInfo.fullDenyMsg as string,
  )

test('each protection keeps files from what it is for', async () => {
  expect(await ask('下载', 'free', 'uncopied')).toEqual(['free', 'uncopied'])
  expect(await ask('转发', 'kept')).toEqual(['kept'])
  expect(await ask('下载', 'kept')).toContain('下载保护')
  expect(await ask('转存', 'uncopied')).toBe('所选文件均已开启安全保护，禁止转存！')
  // 'unknown' has no entry and counts as 'power'; 'secret' still sets the text, as `sensitiveFlag`
  // stands first in the table.
  expect(await ask('下载', 'unknown', 'secret')).toContain('敏感内容')
  expect(await ask('下载', 'unknown')).toBe('您暂无全部文件下载权限。')
})

test('the user may go on with the files that are left', async () => {
  // Not awaited yet: the promise stays open until the dialog is confirmed.
  const asked = validateFilesForAction({ toValidateData: ['secret', 'free'].map(file), action: '下载' })
  await vi.waitFor(() => expect(document.body.textContent).toContain('是否继续下载其他文件'))
  const [, confirm] = document.querySelectorAll<HTMLElement>('.fs-btn')
  confirm!.click()
  expect(await asked).toEqual({ validateData: [file('free')] })
})

test('the tenant says which kinds of files leave, before the service is asked', async () => {
  useCommonStore().update_white_files(['txt'])
  await expect(validateFilesForAction({ toValidateData: file('free'), action: '转发' })).rejects.toEqual({})
  expect(document.body.textContent).toContain('pdf 格式文件存在安全风险')
  expect(serviceApi.file.batchGetPowersByFids).not.toHaveBeenCalled()
})
