import { BaseList } from '#im/client'

/** Another device of the user's own, as the sender of a message. */
export class IMDevice {
  id = ''
  name?: string
  photo?: string

  build({ id }: { id?: string }): void {
    this.id ||= id ?? ''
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
