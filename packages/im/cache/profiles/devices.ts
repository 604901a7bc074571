import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import { changeRecord } from '../changes'

/** Another device of the user's own, as the sender of a message: "web" or "mobile". */
export class IMDevice {
  id = ''
  name?: string
  photo?: string

  build({ id = '' }: { id?: string }): void {
    changeRecord(this, () => {
      this.id ||= id
      const kind = KWIMCache.getConfig().DEVICE[this.id.toUpperCase()]
      this.name ||= kind?.name
      this.photo ||= kind?.photo
    })
  }

  getPhotoUrl(): string {
    return this.photo ?? ''
  }
}

export class DeviceCache extends BaseList<IMDevice> {
  updateCache({ id }: { id?: string }): IMDevice | undefined {
    if (!id) return
    const device = this.get(id) ?? this.set(id, new IMDevice())
    device?.build({ id })
    return device
  }
}
