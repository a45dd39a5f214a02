// Reads words, one a line, and writes each with its pinyin: "音乐 yin'yue". A single character has all its readings.
const { pinyin } = require("pinyin-pro");
const words = require("fs").readFileSync(0, "utf8").split("\n").filter(Boolean);
const read = (word, multiple) => pinyin(word, { toneType: "none", type: "array", v: true, multiple });
const lines = words.map((word) => `${word} ${word.length === 1 ? read(word, true).join(" ") : read(word, false).join("'")}`);
process.stdout.write(lines.join("\n"));
