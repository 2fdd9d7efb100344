/**
 * What happens to the open conversation happens one after the other: a push that comes while a page is read is newer
 * than the page, and must not be lost to it. When the conversation is left, whatever still waits is dropped.
 */
export function createTurns() {
  let current: { last: Promise<unknown> } | undefined;

  return {
    begin(): void {
      current ??= { last: Promise.resolve() };
    },

    end(): void {
      current = undefined;
    },

    /** `find` may take its time. Nothing when the conversation is left before `act` could be called. */
    async take<Found, Result>(find: () => Promise<Found>, act: (found: Found) => Result): Promise<Result | undefined> {
      const mine = current;
      if (!mine) return undefined;
      const done = mine.last.then(async () => {
        if (mine !== current) return undefined;
        const found = await find();
        return mine === current ? act(found) : undefined;
      });
      mine.last = done.catch(() => {});
      return done;
    },
  };
}
