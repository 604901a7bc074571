import { isError, serviceApi } from '#http'
import { useUserStore } from '#web/base'
import { watermarkText, watermarkTile } from './watermarkTile'

const layerClass = 'water-mark-bg'

let newestCall = 0
let tileAddress = ''

function removeLayer() {
  document.querySelectorAll(`.${layerClass}`).forEach(layer => layer.remove())
  URL.revokeObjectURL(tileAddress)
}

function addLayer(tile: string) {
  tileAddress = URL.createObjectURL(new Blob([tile], { type: 'image/svg+xml' }))
  const layer = document.createElement('div')
  layer.className = layerClass
  Object.assign(layer.style, {
    position: 'absolute',
    top: '0',
    left: '0',
    width: '100%',
    height: '100%',
    pointerEvents: 'none',
    backgroundImage: `url("${tileAddress}")`,
    backgroundSize: '300px 300px',
    backgroundRepeat: 'repeat',
    zIndex: '999999',
  })
  document.querySelector('.KW-container')?.append(layer)
}

/** Draws the tenant's watermark over the main view, or takes it away. Of overlapping calls the last one holds. */
export async function drawWatermark(): Promise<void> {
  const call = ++newestCall
  // the last tenant's must not stay while the service is asked
  removeLayer()
  const reply = await serviceApi.common.getWatermarkConfig()
  if (call !== newestCall || isError(reply) || reply?.status !== 1 || !reply.data?.pcEnable) return
  const text = watermarkText(useUserStore().userInfo, reply.data)
  addLayer(watermarkTile(text, reply.data))
}
