"""Scripts that must fail, each with one clear line; and commands typed into the terminal of ./run."""
import os
import pathlib
import subprocess
import tempfile
import unittest

TOP = pathlib.Path(__file__).resolve().parents[2]
RUN = [TOP / "run", "--headless"]
ENVIRONMENT = {**os.environ, "KTV_PROGRAM": str(TOP / "tests/venue/box.py")}
CASES = (("see panel 点了 8 次", r"see panel 点了 8 次: it is not there after \d+ s; see /.*\.png"),
         ("gone panel 点了 0 次", r"gone panel 点了 0 次: it is still there after \d+ s; see /.*\.png"),
         ("phone ask:GetNothing A:1\nwait 20", "unknown request at 8899: GetNothing A:1"),
         ("phone ask:RoomCanOrderSongs\nunheard RoomCan 20", "unheard RoomCan 20: it was asked: RoomCanOrderSongs"),
         ("state room closed", "state room closed: it is open"),
         ("set bill $nothing", "the venue has no state nothing"),
         ("client: see panel 点了", "there is no box client with --boxes 1"))


class Failures(unittest.TestCase):
    def test_one_line_tells_why(self):
        with tempfile.TemporaryDirectory() as folder:
            runs = []
            for number, (lines, _) in enumerate(CASES):
                script = pathlib.Path(folder) / f"{number}.txt"
                script.write_text(f"ready\n{lines}\n", encoding="utf-8")
                runs.append(subprocess.Popen([*RUN, "--script", script], env=ENVIRONMENT, encoding="utf-8",
                                             stdout=subprocess.PIPE, stderr=subprocess.STDOUT))
            outputs = [run.communicate()[0] for run in runs]
        for run, output, (lines, complaint) in zip(runs, outputs, CASES):
            self.assertEqual(run.returncode, 1, lines)
            self.assertRegex(output, rf"\A\S+\.txt:[23]: .*{complaint}\n\Z")
            if output.endswith(".png\n"):
                pathlib.Path(output.rpartition("; see ")[2].strip()).unlink()

    def test_typed_commands_act_and_a_wrong_one_ends_nothing(self):
        with subprocess.Popen(RUN, env=ENVIRONMENT, encoding="utf-8", stdin=subprocess.PIPE, stdout=subprocess.PIPE) as run:
            try:
                run.stdin.write("dance\nbind\nlate web\nset room closed\nstate room\n")
                run.stdin.flush()
                self.assertEqual([run.stdout.readline() for _ in range(4)], [
                    "dance: no such command\n", "bind: the users are u1, u2 ...\n",
                    "late web: not enough values to unpack (expected 2, got 1); "
                    "late SERVER SECONDS: it answers each new connection so much later; 0 ends that\n", "room = closed\n"])
            finally:
                run.terminate()

    def test_a_wrong_option_is_told(self):
        for options, complaint in (("--set initvol", "--set takes KEY=VALUE, not initvol"),
                                   ("--set client:initvol=50", "there is no box client with --boxes 1"),
                                   ("--boxes 2 --late client2", "there is no box client2 with --boxes 2")):
            run = subprocess.run([*RUN, *options.split()], env=ENVIRONMENT, encoding="utf-8", stderr=subprocess.PIPE,
                                 stdin=subprocess.DEVNULL, timeout=20)
            self.assertEqual((run.returncode, run.stderr.splitlines()[-1]), (2, f"./run: error: {complaint}"))


unittest.main()
