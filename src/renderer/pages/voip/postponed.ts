/** One thing that is to happen later. Whatever is put off next takes its place. */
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
