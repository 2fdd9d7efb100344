import type { RequestTable } from "./requestTable.ts";

const LOOKS_EVERY_MS = 1000;
const AWAY_AFTER_S = 300;

/** The presence that colleagues see. */
export const Presence = { online: 1, offline: 2, away: 3 } as const;
export type Presence = (typeof Presence)[keyof typeof Presence];

interface Surroundings {
  table: RequestTable;
  /** For how many whole seconds nobody has touched the machine. */
  idleSeconds(): Promise<number>;
  tell(presence: Presence): void;
}

/**
 * Reports a person as away when nobody has touched the machine for a while, and as online when they are back. The
 * returned function reports what else changes it, such as a locked screen.
 */
export function serveIdleMonitor({ table, idleSeconds, tell }: Surroundings): (presence: Presence) => void {
  let presence: Presence = Presence.online;
  let isOn = false;
  let awayAfter = AWAY_AFTER_S;
  let looking: NodeJS.Timeout | undefined;

  function change(now: Presence): void {
    presence = now;
    tell(now);
  }

  function look(on: boolean): void {
    clearInterval(looking);
    looking = on ? setInterval(compare, LOOKS_EVERY_MS) : undefined;
  }

  async function compare(): Promise<void> {
    const idle = await idleSeconds();
    if (!looking) return;
    if (presence === Presence.away && idle <= 1) change(Presence.online);
    else if (presence === Presence.online && idle >= awayAfter) change(Presence.away);
  }

  table.listen({
    monitorStart: () => {
      isOn = presence !== Presence.offline;
      look(isOn);
    },
    monitorStop: () => {
      isOn = false;
      look(false);
    },
    monitorOnConfigChanged: (_, seconds) => {
      awayAfter = seconds;
    },
  });

  return (now) => {
    if (!isOn) return;
    look(now === Presence.online);
    change(now);
  };
}
