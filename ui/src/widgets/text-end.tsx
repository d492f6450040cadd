/**
 * Nobody sees or hears it. It stands at the end of a row with texts and buttons: otherwise WebKitGTK 2.54 crashes when a
 * screen reader asks for the last word in the row.
 */
export const TextEnd = () => <span class="text-end">{"\u200b"}</span>;
