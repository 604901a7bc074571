/** Icons of the service's records are addresses of pictures or names of the client's own icons. */
export const isPictureAddress = (icon: string): boolean => /^(https?|file|data):/.test(icon)
