/** Codes of refused sign-ins. The last five make a client go on in a way of its own. */
export const loginCodes = {
  wrongPassword: 1031010500003,
  locked: 1031010500004,
  expired: 1031010500005,
  wrongCode: 1031010500006,
  unknownAccount: 1031010500007,
  qrWaiting: 1031010500013,
  faceWaiting: 1031000050098,
  weakPassword: 1031010500032,
  newDevice: 100020014,
  secondFactor: 1031010599999,
} as const
