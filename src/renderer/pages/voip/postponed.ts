/** A delayed action. A new one replaces it. */
export function createPostponed() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const drop = () => clearTimeout(timer);
  return {
    in(ms: number, act: () => void): void {
      drop();
      timer = setTimeout(act, ms);
    },
    drop,
  };
}
