import { createHash } from "node:crypto";
import { createServer } from "node:http";
import { join } from "node:path";
import { Stop } from "../command.mjs";
import { ROOT } from "../packages.mjs";
import { portTaken } from "../ports.mjs";
import { publicConfig } from "./public-config.mjs";
import { sendFile, staticFiles } from "./static-files.mjs";

const SIMULATOR_SCRIPT = '<script type="module" src="./simulator/page.js"></script>';

/** Addresses that the page handles itself. All show the same document. */
const PAGE_ROUTES = new Set(["/", "/index.html", "/devices"]);

/**
 * Serves the built studio on this computer only. With `simulated`, the page gets simulated devices. Port 0 chooses a
 * free one, and `firstPort` is the one that the user chose. Returns `{ url, close() }`.
 */
export async function serveStudio({
  port = 0,
  firstPort = port,
  simulated = false,
  dist = join(ROOT, "dist"),
} = {}) {
  const page = staticFiles(join(dist, "page"));
  const simulator = staticFiles(join(dist, "simulator"));

  async function find(path) {
    if (PAGE_ROUTES.has(path)) {
      const file = await page("/index.html");
      return file && simulated ? withSimulator(file) : file;
    }
    if (path === "/api/public-config") return publicConfig();
    if (simulated && path.startsWith("/simulator/")) return simulator(path.slice("/simulator".length));
    return page(path);
  }

  async function answer(request, response) {
    if (request.method !== "GET" && request.method !== "HEAD") {
      return void response.writeHead(405, { Allow: "GET, HEAD" }).end();
    }
    const path = request.url.split(/[?#]/, 1)[0];
    if (path === "/devices/") return void response.writeHead(308, { Location: "/devices" }).end();
    const file = await find(path);
    if (file) return sendFile(request, response, file);
    response.writeHead(404, { "Content-Type": "text/plain; charset=utf-8" }).end("There is nothing here.\n");
  }

  const server = listenOnLoopback(port, (request, response) => {
    answer(request, response).catch((error) => {
      console.error(`${request.url}: ${error.message}`);
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end();
    });
  });
  return server.catch((error) => {
    throw portProblem(error, port, firstPort) ?? error;
  });
}

/** Adds the simulator's script before the studio's, because the studio looks for devices when it starts. */
function withSimulator(file) {
  const html = file.body.toString().replace(/<script type="module"/, `${SIMULATOR_SCRIPT}\n    $&`);
  const etag = `"${createHash("sha1").update(html).digest("base64url")}"`;
  return { ...file, etag, body: Buffer.from(html) };
}

/**
 * Listens on the local addresses. For some programs, "localhost" is 127.0.0.1, and for others ::1. A given port is used
 * on both, so that no other server can answer instead of the studio.
 */
async function listenOnLoopback(port, handler) {
  const first = await listen(handler, port, "127.0.0.1");
  const servers = [first];
  if (port) {
    try {
      servers.push(await listen(handler, port, "::1"));
    } catch (error) {
      if (error.code === "EADDRINUSE") {
        first.close();
        throw error;
      }
      // This computer has no IPv6.
    }
  }
  return {
    url: `http://localhost:${first.address().port}`,
    async close() {
      for (const server of servers) {
        server.closeAllConnections();
        await new Promise((closed) => server.close(closed));
      }
    },
  };
}

function listen(handler, port, host) {
  return new Promise((listening, fail) => {
    const server = createServer(handler);
    server.once("error", fail);
    server.listen({ port, host }, () => listening(server));
  });
}

function portProblem({ code }, port, first) {
  if (code === "EADDRINUSE") return portTaken(port, { first });
  if (code === "EACCES") return new Stop(`Port ${port} needs special rights. Choose one above 1023.`);
  return null;
}
