const PRESSES = ["pointerdown", "keydown"] as const;

/**
 * For what a click or key opens at its own place after some work, such as a menu. Whoever has pressed a button or key
 * since is busy with something else: then there is no answer.
 */
export async function unlessPressed<Result>(work: Promise<Result>): Promise<Result | undefined> {
  let isPressed = false;
  const pressed = () => {
    isPressed = true;
  };
  for (const press of PRESSES) addEventListener(press, pressed, true);
  try {
    const result = await work;
    return isPressed ? undefined : result;
  } finally {
    for (const press of PRESSES) removeEventListener(press, pressed, true);
  }
}
