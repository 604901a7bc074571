import type { CachePictures } from './pictures'

/** What a message's business object looks like, and where it is shown: a path below the service's web address. */
export interface Business {
  icon?: string
  link?(businessId: string, spaceId: string, senderId?: string): string
}

/** By the `from_type` of the message. */
export const businessKinds = (pictures: CachePictures): Record<string, Business> => ({
  default: { icon: pictures.business },
  180: {
    icon: pictures.project,
    link: (id, space) => `/project/project/info/pid/${id}/VISITID/${space}?KWW=1`,
  },
  25: {
    icon: pictures.schedule,
    link: (id, space, sender) =>
      `/schedule/detail/index/sid/${id}${sender ? `/member_id/${sender}` : ''}/VISITID/${space}?KWW=1`,
  },
  55: {
    icon: pictures.mail,
    link: (id, space) => `/static/home.html#/wemail/detail?routerType=1&id=${id}&qzid=${space}&KWW=1`,
  },
  185: { icon: pictures.businessCard, link: () => '' },
  '-10001': {
    link: (id, space) =>
      `/sorrel-ec-feed/zul-wh/webWorkCircle/index.html#/home/dynamicDetail?feedId=${id}&qzid=${space}`,
  },
})
