import { type Ref, nextTick, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { debounceCall } from '#common/calls'
import { attempt } from '#common/attempt'
import { type Fields, fieldsOf, numberIn, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { type LiveTransfer, SourceType, TransferType } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { isError, isTrustedPage, serviceApi, tenantDataCenterUrl } from '#http'
import { withoutQuery } from '#http/address'
import { libraryPage } from '#http/libraryPage'
import { Toast, pageQuery } from '#web/base'
import { chooseNewVersion } from '#web/shared/local-files/chooseNewVersion'
import type WebContainer from '#web/shared/web-container/WebContainer.vue'
import { useKeptPage } from '#web/shared/web-container/useKeptPage'
import { withParameters } from '#web/shared/web-container/withParameters'
import { startLibraryDownload } from './startLibraryDownload'
import { startLibraryUpload } from './startLibraryUpload'
import { targetOf, uploadNewVersion } from './uploadNewVersion'

const path = '/main/library'
const reloadDelay = 500

const pathsIn = (list: unknown) =>
  recordsOf(list).flatMap(file => (textOf(file.path) ? { path: textOf(file.path) } : []))

/** The document library is a page of the service; the client lends it the disk. */
export function useLibrary(host: Ref<InstanceType<typeof WebContainer> | null>) {
  const route = useRoute()
  const router = useRouter()
  const url = ref('')
  /** A link has led to some file: that is not where the library begins. */
  let isLinked = false
  /** Library file → the window that waits for its new version. */
  const waiting = new Map<string, number>()
  const flags = { directBucket: true, privateBucketFlag: false }

  function build() {
    isLinked = false
    const { token, vlt_access_token } = vuexBridge.getLogonUser() ?? {}
    url.value = withParameters(tenantDataCenterUrl(libraryPage), {
      token,
      locale: vuexBridge.getLanguage().alias,
      timesp: Date.now(),
      vlt_access_token,
    })
    logger.info({ message: '文库加载地址', extra: { url: withoutQuery(url.value) } })
  }

  async function readFlags() {
    const [bucket, flag] = await Promise.all([
      serviceApi.file.getDirectBucket(),
      serviceApi.file.getBucketFlag(),
    ])
    if (!isError(bucket)) flags.directBucket = bucket.directBucket === 'true'
    if (!isError(flag)) flags.privateBucketFlag = flag.privateBucketFlag
  }

  const startDownload = debounceCall(
    (request: Fields) => void attempt('文库下载', () => startLibraryDownload(request)),
  )

  async function downloadFiles({ fids, extend }: Fields) {
    const { token } = vuexBridge.getLogonUser() ?? {}
    const reply = await serviceApi.file.getFileInfoByFids(textOf(fids), token)
    if (isError(reply)) return
    const data = Object.values(reply).map(file => ({ ...file, extend: readFields(extend) }))
    await startLibraryDownload({ data, navigation: fieldsOf(data[0]).navigation })
  }

  function initNewVersionData({ file, nativeFileList, contentId }: Fields) {
    const fid = textOf(fieldsOf(file).fid)
    const page = numberIn(contentId)
    if (page) waiting.set(fid, page)
    return uploadNewVersion(file, pathsIn(nativeFileList))
  }

  /** Done once, and gone from the address. */
  async function dispatchQuery() {
    const { query } = route
    if (!Object.keys(query).length) return
    const request = { ...query } as Fields
    await router.replace({ path })
    if (request.type === 'UPLOAD_NEW_VERSION') return initNewVersionData(request)
    if (request.fids) return downloadFiles(request)
    const address = textOf(request.url)
    if (!isTrustedPage(address)) return
    isLinked = true
    url.value = withParameters(address, { ts: Date.now() })
    setTimeout(() => void host.value?.reload(), reloadDelay)
  }

  const upload = (type: string) => (message: Fields) =>
    startLibraryUpload({ ...targetOf(message), ...flags, type, fileList: pathsIn(message.fileList) })

  const answers: Record<string, (message: Fields) => unknown> = {
    FILE_UPLOADFILE: upload('file'),
    FILE_UPLOADFOLDER: upload('folder'),
    DRAG_UPLOAD: upload('drag'),
    FILE_DOWNLOAD: startDownload,
    async UPLOAD_NEWVERSION(message) {
      const chosen = await chooseNewVersion(message)
      if (chosen) await initNewVersionData(chosen)
    },
    OPEN_SYNC_SETTING: ({ data }) =>
      router.replace({ path: '/main/cloudSync', query: pageQuery(fieldsOf(data)) }),
  }

  build()
  void readFlags()
  useKeptPage(
    'Library',
    current => current === path,
    () => void nextTick(() => attempt('处理文库请求', dispatchQuery)),
    () => host.value?.goHome(isLinked || undefined, build),
  )

  return {
    url,
    reload() {
      if (!url.value) return
      build()
      void readFlags()
    },

    /** A page from elsewhere may have taken the library's place: it gets no files. */
    onMessage(record: unknown) {
      const message = fieldsOf(record)
      const type = textOf(message.type)
      if (!Object.hasOwn(answers, type) || !isTrustedPage(host.value?.hostedPage.address() ?? '')) return
      void attempt('处理文库请求', () => answers[type]!(message))
    },

    onFinished({ transferType, bindInfo, bindResult }: LiveTransfer) {
      if (transferType !== TransferType.UPLOAD || bindInfo.sourceType !== SourceType.LIBRARY) return
      const { fid, dirId } = bindInfo
      if (!fid) {
        logger.info({ message: '通知文库更新文件列表', extra: { dirId } })
        void host.value?.postMessage({ type: 'REFRESH_FILES', dirId })
        return
      }
      const page = waiting.get(fid)
      if (!page) return void Toast(lang('上传完成'))
      waiting.delete(fid)
      bridge()?.dataSync.sendTo(page, 'dataSync.sendPostMessage', {
        type: 'REFRESH_NEW_VERSION',
        data: bindResult,
      })
    },
  }
}
