// Ends a run with its measured figures, if it has any, and the line that counts the tests.
export default class {
  onTestRunEnd(files, errors) {
    const tests = files.flatMap((file) => [...file.children.allTests()]);
    const figures = tests.filter((test) => test.meta().figure);
    const count = (state) => tests.filter((test) => test.result().state === state).length;
    // A file that breaks before its first test, and an error outside any test, count as failed ones.
    const broken = errors.length + files.flatMap((file) => file.errors()).length;
    process.once("exit", (code) => {
      const failed = count("failed") + broken;
      for (const test of figures) console.log(test.meta().figure.padStart(8), "", test.fullName);
      // A run that ends before its first file has failed too.
      console.log(`${count("passed")} passed, ${code === 0 ? failed : Math.max(failed, 1)} failed`);
    });
  }
}
