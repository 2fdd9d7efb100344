import { manifest } from "../common/manifest.ts";

interface GpuMode {
  switches: string[];
  logLine: string;
}

const MODES: Record<string, GpuMode> = {
  "1": { switches: ["--disable-gpu"], logLine: "[gpu] api关闭GPU加速渲染" },
  "2": { switches: ["--disable-software-rasterizer", "--disable-gpu"], logLine: "[gpu] 命令行关闭GPU加速渲染" },
};

/** Whether the browser draws with the graphics card, as the manifest of this build says. */
export const gpuMode = MODES[manifest.disableGpuAccelerate] ?? { switches: [], logLine: "[gpu] 默认开启GPU加速渲染" };
