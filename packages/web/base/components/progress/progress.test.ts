/*
 * Mounts the progress bar once per row and compares its whole text. A share outside 0 to 1 is held
 * to that range and a fraction rounds up, so 0.581 reads 59%; when suspended, the fixed words win
 * over `promptMessage`.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import FsProgress from './FsProgress.vue'

it.each<[InstanceType<typeof FsProgress>['$props'], string]>([
  [{ percentage: 1.2 }, '已完成100%'],
  [{ percentage: -0.1 }, '已完成0%'],
  [{ percentage: 0.581 }, '已完成59%'],
  [{ status: 'downloading', messageVisible: true, appendVisible: false }, '下载中...'],
  [{ status: 'uploading', promptMessage: '3MB/S', messageVisible: true, appendVisible: false }, '3MB/S'],
  [{ status: 'suspending', promptMessage: '3MB/S', messageVisible: true, appendVisible: false }, '已暂停'],
  [{ status: 'exception', messageVisible: true, appendVisible: false }, '存在传输失败的文件'],
])('%j reads "%s"', (props, text) => {
  expect(mount(FsProgress, { props }).text()).toBe(text)
})
