/** What one screen leaves for another, for as long as the page lives. */
export const pageFlags = {
  /** Signing out also clears the client's stored pages and starts it anew: the service's own login page asked for it. */
  clearWebCacheWhenLoginOut: false,
  /** Something of the page itself is being dragged, so that a drop brings no file from outside. */
  isDomDragging: false,
  /** The service has an issue tracker. */
  isJiraSearchEnabled: false,
}
