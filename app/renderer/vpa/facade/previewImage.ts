import { launch } from '#web/base/launch'
import PicturePreview from '../cards/parts/PicturePreview.vue'

/** Shows pictures over the whole page, beginning with `current`. */
export const previewImage = ({ urls, current }: { urls: string[]; current: string }) =>
  void launch(PicturePreview, { urls, current })
