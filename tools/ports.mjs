import { Stop } from "./command.mjs";

const DEFAULT_PORT = 4173;

/** The port given as `--port 5000` or `--port=5000`, else the usual one. The one after it must exist too. */
export function portFrom(args) {
  const text = args.join(" ");
  if (!text) return DEFAULT_PORT;
  const port = Number(/^--port[= ](\d+)$/.exec(text)?.[1]);
  if (port >= 1 && port < 65535) return port;
  throw new Stop(`"${text}" is not understood. A port is chosen like this: --port 5000 (1 to 65534).`);
}
