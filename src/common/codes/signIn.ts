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
