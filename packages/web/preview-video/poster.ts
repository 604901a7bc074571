import { getThumbUrl } from '#common/messageText'

/** The picture that stands for a video. Of a file that the service stores it is the small version. */
export const posterOf = (address: string) =>
  /[?&]mediaType=1\b/.test(address)
    ? address.replace(/(?<=[?&]mediaType=)1\b/, '2')
    : getThumbUrl(address, () => undefined)
