import { newestRequest } from '#common/newestRequest'
import { storedValues } from '#common/storage'
import { isError, serviceApi } from '#http'
import { useUserStore } from '#web/base'
import { type WatermarkLook, watermarkText, watermarkTile } from './watermarkTile'

const layerClass = 'water-mark-bg'

const drawing = newestRequest()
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

const show = (look: WatermarkLook) =>
  addLayer(watermarkTile(watermarkText(useUserStore().userInfo, look), look))

/** What is stored here shows before the service has answered, and under no less than the last watermark. */
export function drawKnownWatermark(): void {
  const known = storedValues.watermark()
  if (known && known.tenantId === useUserStore().userInfo.tenant_id) show(known.look)
}

/** Draws the tenant's watermark over the main view, or takes it away. Of overlapping calls the last one holds. */
export async function drawWatermark(): Promise<void> {
  const isWanted = drawing.begin()
  // the last tenant's must not stay while the service is asked
  removeLayer()
  const reply = await serviceApi.common.getWatermarkConfig()
  if (!isWanted() || isError(reply)) return
  const look = reply?.status === 1 && reply.data?.pcEnable ? reply.data : undefined
  storedValues.watermark(look && { tenantId: useUserStore().userInfo.tenant_id, look })
  if (look) show(look)
}
