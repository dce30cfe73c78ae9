import { Worker } from "node:worker_threads";
import type { Part } from "../gltf";

export interface Order {
  /** Address of a module, and the name of its function that makes a product's parts. */
  readonly module: string;
  readonly maker: string;
  readonly product?: string;
}

/** Makes the parts in a separate thread, because each product takes about half a minute. */
export function madeApart(order: Order): Promise<Part[]> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL("./apart-worker.mjs", import.meta.url), { workerData: order });
    worker.once("message", resolve);
    worker.once("error", reject);
  });
}
