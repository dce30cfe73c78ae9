import { bigEndian, copyBytes, joinBytes, readBigEndian, sameBytes } from "../../hid/bytes";

/**
 * Format of a hardware profile file: "OVHE", the format's number, 1 if encrypted, the content, and the
 * SHA-256 of everything before it. The content is a list of sections: number, length in four bytes, bytes. If
 * encrypted, it is AES-GCM with a key derived from the password, after the salt and nonce.
 */
const MAGIC = [0x4f, 0x56, 0x48, 0x45, 1];
const HEADER = MAGIC.length + 1;
const DIGEST = 32;
const SALT = 16;
const NONCE = 12;
const SECTION = 5;
const DERIVATION = { name: "PBKDF2", hash: "SHA-256", iterations: 600_000 };

export type Sections = ReadonlyMap<number, Uint8Array>;
type Bytes = Uint8Array<ArrayBuffer>;

/** Creates a file, encrypted if there is a password. */
export async function sealFile(sections: Sections, password?: string): Promise<Bytes> {
  const content = joinBytes(
    ...[...sections].map(([id, bytes]) => joinBytes([id, ...bigEndian(bytes.length, 4)], bytes)),
  );
  const file = joinBytes(MAGIC, [password ? 1 : 0], password ? await encrypt(content, password) : content);
  return joinBytes(file, await sha256(file));
}

/** Opens a file. Throws an error that can be shown to the user if the file is damaged or the password is wrong. */
export async function openFile(file: Bytes, password = ""): Promise<Sections> {
  const isOurs = file.length >= HEADER + DIGEST && sameBytes(file.subarray(0, MAGIC.length), MAGIC);
  if (!isOurs) throw new Error("This is not a hardware profile file that this version can read.");
  const sealed = file.slice(0, -DIGEST);
  if (!sameBytes(await sha256(sealed), file.subarray(-DIGEST))) throw new Error("The file is damaged.");
  const content = sealed.slice(HEADER);
  if (file[MAGIC.length] === 0) return readSections(content);
  if (!password) throw new Error("The file is encrypted. Enter its password.");
  return readSections(await decrypt(content, password));
}

function readSections(content: Bytes): Sections {
  const sections = new Map<number, Uint8Array>();
  for (let offset = 0; offset < content.length; ) {
    const start = offset + SECTION;
    const end = start + readBigEndian(content, offset + 1, 4);
    sections.set(content[offset] ?? 0, content.subarray(start, end));
    offset = end;
  }
  return sections;
}

async function encrypt(content: Bytes, password: string): Promise<Bytes> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT));
  const iv = crypto.getRandomValues(new Uint8Array(NONCE));
  const key = await derive(password, salt);
  return joinBytes(
    salt,
    iv,
    new Uint8Array(await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, content)),
  );
}

async function decrypt(content: Bytes, password: string): Promise<Bytes> {
  const key = await derive(password, content.slice(0, SALT));
  const iv = content.slice(SALT, SALT + NONCE);
  try {
    const text = content.slice(SALT + NONCE);
    return new Uint8Array(await crypto.subtle.decrypt({ name: "AES-GCM", iv }, key, text));
  } catch {
    throw new Error("The password is wrong.");
  }
}

async function derive(password: string, salt: Bytes): Promise<CryptoKey> {
  const secret = new TextEncoder().encode(password);
  const material = await crypto.subtle.importKey("raw", secret, "PBKDF2", false, ["deriveKey"]);
  const cipher = { name: "AES-GCM", length: 256 };
  return crypto.subtle.deriveKey({ ...DERIVATION, salt }, material, cipher, false, ["encrypt", "decrypt"]);
}

async function sha256(bytes: Bytes): Promise<Bytes> {
  return copyBytes(await crypto.subtle.digest("SHA-256", bytes));
}
