/** The icons of the picker's tabs. Pages set their colour, so only the shape matters. */
export const ICONS: Readonly<Record<string, { size: number; outline: string }>> = {
  "icon_system_emotion@2x": tab("M21 12a9 9 0 1 1-18 0 9 9 0 0 1 18 0ZM8 14a4.5 4.5 0 0 0 8 0M9 9.5v.5M15 9.5v.5"),
  "icon_emoji_emotion@2x": tab(
    "M21 12a9 9 0 1 1-18 0 9 9 0 0 1 18 0ZM7.5 13.5h9a4.5 4.5 0 0 1-9 0ZM7.5 10a1.5 1.5 0 0 1 3 0M13.5 10a1.5 1.5 0 0 1 3 0",
  ),
  "icon_collection_emotion@2x": tab("M12 20S3.5 15 3.5 9A4.5 4.5 0 0 1 12 7a4.5 4.5 0 0 1 8.5 2c0 6-8.5 11-8.5 11Z"),
  icon_collection_emotion_add: {
    size: 70,
    outline: `<g fill="none" stroke="#66758a" stroke-width="2" stroke-linecap="round">
      <rect x="4" y="4" width="92" height="92" rx="8" stroke-dasharray="7 6"/><path d="M50 36v28M36 50h28"/></g>`,
  },
};

/** An icon on the usual grid of 24 units. */
function tab(path: string) {
  const outline = `<path d="${path}" transform="scale(4.1667)" fill="none" stroke="#000" stroke-width="1.8"
    stroke-linecap="round" stroke-linejoin="round"/>`;
  return { size: 20, outline };
}
