/**
 * A page with one row for each feature of the browser that business applications use. A click on a row starts it, and
 * the page reports the result to its site.
 */

/** The height of each row. The rows are placed one below the other. */
const ROW_HEIGHT = 40;

const ROWS = {
  print: `<button onclick="window.print()">print</button>`,
  bill: `<button onclick="printBill()">bill</button>`,
  files: `<button onclick="handOut()">files</button>`,
  order: `<form method="post" action="/order" target="_blank"><button name="cake" value="1">order</button></form>`,
};

export type OfficeRow = keyof typeof ROWS;

/** The position of a row in the page. */
export const placeOf = (row: OfficeRow) => ({
  x: 60,
  y: (Object.keys(ROWS).indexOf(row) + 0.5) * ROW_HEIGHT,
});

const SCRIPT = `
  const tell = (what, body = "") => fetch("/" + what, { method: "POST", body });
  // The page takes no clicks before it has been painted.
  addEventListener("load", () => requestAnimationFrame(() => setTimeout(tell, 50, "painted")));
  addEventListener("keydown", ({ key }) => tell("typed", key));
  addEventListener("beforeprint", () => tell("prints", "page"));
  addEventListener("afterprint", () => tell("printed", "page"));
  function printBill() {
    const bill = window.open("");
    bill.document.write("<title>Bill</title><h1>Bill</h1>");
    bill.document.close();
    bill.onafterprint = () => { tell("printed", "bill"); bill.close(); };
    bill.print();
  }
  function handOut() {
    for (const name of ["a", "b", "c", "d", "e"]) {
      const href = URL.createObjectURL(new Blob([name]));
      Object.assign(document.createElement("a"), { href, download: name + ".txt" }).click();
    }
  }`;

const STYLE = `
  * { margin: 0; box-sizing: border-box; font: 14px sans-serif; }
  body > * { display: block; height: ${ROW_HEIGHT}px; }
  button { display: block; width: 300px; height: ${ROW_HEIGHT}px; border: 1px solid gray; }`;

export const OFFICE_PAGES: Record<string, string> = {
  "/office": `<!doctype html><title>Office</title><style>${STYLE}</style><script>${SCRIPT}</script>${Object.values(ROWS).join("")}`,
  "/order": "<!doctype html><title>Order</title>ordered",
  ...Object.fromEntries(["painted", "typed", "prints", "printed"].map((path) => [`/${path}`, ""])),
};
