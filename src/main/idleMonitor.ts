import { PresenceCode } from "../common/codes/user.ts";
import type { RequestTable } from "./requestTable.ts";

const LOOKS_EVERY_MS = 1000;
const AWAY_AFTER_S = 300;

interface Surroundings {
  table: RequestTable;
  /** For how many whole seconds nobody has touched the machine. */
  idleSeconds(): Promise<number>;
  tell(presence: PresenceCode): void;
}

/**
 * Reports a person as away when nobody has touched the machine for a while, and as online when they are back. The
 * returned function reports what else changes it, such as a locked screen.
 */
export function serveIdleMonitor({ table, idleSeconds, tell }: Surroundings): (presence: PresenceCode) => void {
  let presence: PresenceCode = PresenceCode.online;
  let isOn = false;
  let awayAfter = AWAY_AFTER_S;
  let looking: NodeJS.Timeout | undefined;

  function change(now: PresenceCode): void {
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
    if (presence === PresenceCode.away && idle <= 1) change(PresenceCode.online);
    else if (presence === PresenceCode.online && idle >= awayAfter) change(PresenceCode.away);
  }

  table.listen({
    monitorStart: () => {
      isOn = presence !== PresenceCode.offline;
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
    look(now === PresenceCode.online);
    change(now);
  };
}
