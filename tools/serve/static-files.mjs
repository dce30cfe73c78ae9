import { readFile, stat } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";

const compress = promisify(gzip);

/** Type of each file extension, and whether compression helps. */
const TYPES = {
  ".html": ["text/html; charset=utf-8", true],
  ".js": ["text/javascript; charset=utf-8", true],
  ".mjs": ["text/javascript; charset=utf-8", true],
  ".css": ["text/css; charset=utf-8", true],
  ".json": ["application/json; charset=utf-8", true],
  ".map": ["application/json; charset=utf-8", true],
  ".svg": ["image/svg+xml", true],
  ".rules": ["text/plain; charset=utf-8", true],
  ".txt": ["text/plain; charset=utf-8", true],
  ".md": ["text/plain; charset=utf-8", true],
  ".wasm": ["application/wasm", true],
  ".ico": ["image/x-icon", true],
  ".png": ["image/png", false],
  ".webp": ["image/webp", false],
  ".jpg": ["image/jpeg", false],
  ".woff2": ["font/woff2", false],
  ".glb": ["model/gltf-binary", false],
};

/**
 * Returns a function that reads files in a folder. `read(path)` returns `{ type, body, etag, compressible }`, or null
 * if there is no such file. `path` is still encoded, as in the address.
 */
export function staticFiles(root) {
  return async function read(path) {
    const file = fileFor(root, path);
    if (!file) return null;
    try {
      const facts = await stat(file);
      if (!facts.isFile()) return null;
      const [type, compressible] = TYPES[extname(file).toLowerCase()] ?? ["application/octet-stream", false];
      const etag = `"${facts.size.toString(36)}-${facts.mtimeMs.toString(36)}"`;
      return { type, compressible, etag, lasting: BUNDLED.test(file), body: await readFile(file) };
    } catch (error) {
      if (["ENOENT", "ENOTDIR", "ENAMETOOLONG", "EACCES"].includes(error.code)) return null;
      throw error;
    }
  };
}

/** Files whose name contains a hash of their content. */
const BUNDLED = /[\\/]bundle[\\/][^\\/]+-[\w-]{8}\.\w+$/;

/** Returns the file for an address, or null if it isn't in the folder. */
function fileFor(root, path) {
  let name;
  try {
    name = decodeURIComponent(path);
  } catch {
    return null;
  }
  if (name.includes("\0")) return null;
  const file = resolve(join(root, name));
  return file.startsWith(resolve(root) + sep) ? file : null;
}

/** Sends a file, or "304" if the browser still has it. Small files aren't compressed. */
export async function sendFile(request, response, { type, body, etag, compressible, lasting = false }) {
  // Browsers keep other files too, but check them each time, so that a new build is visible at once.
  response.setHeader("Cache-Control", lasting ? "max-age=31536000, immutable" : "no-cache");
  response.setHeader("ETag", etag);
  response.setHeader("X-Content-Type-Options", "nosniff");
  response.setHeader("Vary", "Accept-Encoding");
  if (request.headers["if-none-match"] === etag) return void response.writeHead(304).end();
  response.setHeader("Content-Type", type);
  let content = body;
  if (compressible && body.length > 1000 && /\bgzip\b/.test(request.headers["accept-encoding"] ?? "")) {
    content = await compress(body);
    response.setHeader("Content-Encoding", "gzip");
  }
  response.setHeader("Content-Length", content.length);
  response.end(request.method === "HEAD" ? undefined : content);
}
