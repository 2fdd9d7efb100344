/** What a sign-in is refused with until something else is done. */
export const Obstacle = {
  disabled: 20,
  expired: 129,
  reset: 130,
  tooOld: 137,
  weak: 144,
  newDeviceWithPhone: 145,
  newDeviceWithMail: 146,
  deviceLocked: 147,
  binding: 149,
  newDevice: 150,
} as const;

/** What has become of somebody's wish to sign in on a new device. */
export const ApplicationState = { open: 0, approved: 1, refused: 2, expired: 4 } as const;
