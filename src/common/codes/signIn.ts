/** Codes of a refused sign-in, each for something that the person has to do first. */
export const Obstacle = {
  disabled: 20,
  expired: 129,
  reset: 130,
  tooOld: 137,
  /** A code alone is not enough: the password is wanted too. Both codes mean the same. */
  passwordToo: 142,
  passwordAsWell: 143,
  weak: 144,
  newDeviceWithPhone: 145,
  newDeviceWithMail: 146,
  deviceLocked: 147,
  binding: 149,
  newDevice: 150,
} as const;

/** A new password is refused because it is the old one. */
export const SAME_PASSWORD = 132;

/** State of a request to sign in on a new device. */
export const ApplicationState = { open: 0, approved: 1, refused: 2, expired: 4 } as const;
