import { Stop } from "./command.mjs";

const DEFAULT_PORT = 4173;

/**
 * Returns the port from `--port 4300` or `--port=4300`, or the usual one. A number alone is accepted too, because some
 * versions of npm remove the rest. The next port must be valid as well.
 */
export function portFrom(args) {
  const text = args.join(" ");
  if (!text) return DEFAULT_PORT;
  const port = Number(/^(?:--port[= ])?(\d+)$/.exec(text)?.[1]);
  if (port >= 1 && port < 65535) return port;
  throw new Stop(`"${text}" isn't a valid port. To choose one, use: npm start -- --port 4300`);
}

/** Returns the error for a port that another program uses. The studio uses `first` and the next port. */
export function portTaken(port, { first = port, command = "npm start" } = {}) {
  return new Stop(`Port ${port} is taken. The studio needs two ports, ${first} and ${first + 1}.
If it is already running, open http://localhost:${first}. To use other ports: ${command} -- --port 4300`);
}
