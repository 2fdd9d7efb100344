/** What tests need of the X client library beyond the shell's part. */
declare module "x11" {
  interface XClient {
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ data: Buffer }>,
    ): void;
  }
}
