import { fill } from "../../../common/texts.ts";
import { openUrl } from "./clicks.ts";

interface Place {
  latitude: number;
  longitude: number;
  name: string;
  title: string;
  address: string;
  zoom: number;
}

/** The web page with the map. The address can also contain {name} and {address}. */
const MAP_PAGE = "https://www.openstreetmap.org/?mlat={latitude}&mlon={longitude}#map={zoom}/{latitude}/{longitude}";
const USUAL_ZOOM = 14;

/** Shows the place of a location message on a map. Does nothing for other messages. */
export async function openLocationMessage(message: Partial<Place>): Promise<void> {
  const { latitude, longitude, address } = message;
  const name = message.name || message.title;
  if (latitude === undefined || longitude === undefined || !name || !address) return;
  const zoom = Math.trunc(message.zoom ?? 0);
  const values = new Map<string, string | number>(
    Object.entries({ latitude, longitude, name, address, zoom: zoom > 0 ? zoom : USUAL_ZOOM }),
  );
  await openUrl(fill(MAP_PAGE, (place) => encodeURIComponent(values.get(place) ?? "")));
}
